import { icons as emoji } from '@iconify-json/fluent-emoji-flat';
import { icons as phosphor } from '@iconify-json/ph';
import { Resvg } from '@resvg/resvg-js';
import { dye } from './dye';
import { packed } from './packed';
import { words } from './words';

/** An SVG drawing; sizes are layout units (750 = width of the phone). */
export interface Drawing {
  width: number;
  height: number;
  body: string;
}

/** A picture standing at `x`; `size` is its longer side. */
export type Thing = [name: string, x: number, size: number];

export interface Hill {
  x: number;
  top: number;
  rx: number;
  ry: number;
  colour: string;
}

export const colours = {
  action: '#2860E8',
  mark: '#3A7BFF',
  tint: '#EEF4FF',
  line: '#E9ECF2',
  ink: '#222227',
  ink2: '#555B68',
  ink3: '#6B7080',
  green: '#0FA35C',
  orange: '#F08A00',
  red: '#C9302C',
  white: '#FFFFFF',
};

export const tints = {
  blue: '#E3EDFF',
  green: '#E4F6EC',
  orange: '#FFF2DF',
  violet: '#F1EDFF',
  pink: '#FFEAF2',
};

const meadow = '#3ECB8A';
const grove = '#1FB873';

export const svg = ({ width, height, body }: Drawing) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${body}</svg>`;

// --- single pictures ---

const bin = (colour: string) => `
  <rect x="5" y="8" width="22" height="22" rx="3" fill="${colour}"/>
  <rect x="3" y="4" width="26" height="5" rx="2" fill="${colour}"/>
  <rect x="3" y="4" width="26" height="5" rx="2" fill="#000" opacity=".22"/>
  <rect x="12" y="2" width="8" height="2.5" rx="1" fill="${colour}"/>
  <g transform="translate(9.5 12.5) scale(.05)">${glyph('recycle-bold', '#FFF')}</g>`;

const disc = (colour: string, name: string) => `
  <circle cx="16" cy="16" r="15" fill="${colour}"/>
  <g transform="translate(6 6) scale(.078)">${glyph(name, '#FFF')}</g>`;

const part = (name: string, x: number, y: number, scale: number) =>
  `<g transform="translate(${x} ${y}) scale(${scale})">${emoji.icons[name]!.body}</g>`;

const ticked = (name: string) =>
  `${part(name, 0, 4, 0.875)}<g transform="translate(19 1) scale(.4)">${disc('#12A15E', 'check-bold')}</g>`;

const ownPictures: Record<string, string> = {
  'bin-recyclable': bin('#2F6BEB'),
  'bin-kitchen': bin('#12995A'),
  'bin-harmful': bin('#E0483F'),
  'bin-other': bin('#7A8194'),
  'smart-bin': `
    <rect x="3" y="5" width="26" height="24" rx="1.5" fill="#E3E9F3"/><path d="M3 24h26v4H3z" fill="#C5CEDF"/>
    <path d="M5 28h4v2H5zM23 28h4v2h-4z" fill="#4B5670"/><rect x="1" y="3" width="30" height="4" rx="1.5" fill="#4B5670"/>
    <rect x="5" y="9" width="13" height="5" rx="1" fill="#22304F"/><path d="M7 11.5h6" stroke="#3ECB8A" stroke-linecap="round"/>
    <rect x="21" y="8.5" width="6" height="6" rx=".8" fill="#FFF"/>
    <path d="M22 9.5h1.6v1.6H22zM24.4 9.5H26v1.6h-1.6zM22 11.9h1.6v1.6H22zM24.8 12.3H26v1.2h-1.2z" fill="#222227"/>
    ${['#2F6BEB', '#7A8194', '#12995A', '#E0483F']
      .map(
        (colour, i) => `<rect x="${5 + i * 5.6}" y="17" width="5.2" height="9" rx=".8" fill="${colour}"/>
        <path d="M${6.4 + i * 5.6} 19.2h2.4" stroke="#FFF" stroke-width=".9" stroke-linecap="round"/>`,
      )
      .join('')}`,
  fridge: `
    <rect x="8" y="2" width="16" height="27" rx="2.5" fill="#B9D6F2"/><path d="M8 12h16" stroke="#7FA9D1"/>
    <path d="M11 6v3.5M11 15v5" stroke="#5C86B0" stroke-width="1.5" stroke-linecap="round"/>
    <path d="M10 29h3v1h-3zM19 29h3v1h-3z" fill="#5C86B0"/>`,
  'washing-machine': `
    <rect x="5" y="3" width="22" height="26" rx="3" fill="#DDE3EE"/><path d="M5 9h22" stroke="#B4BED0"/>
    <circle cx="16" cy="19" r="7.5" fill="#8E9AB3"/><circle cx="16" cy="19" r="5.5" fill="#7CC7FF"/>
    <path d="M10.6 19.5c2-1.5 3.6 1.5 5.4 0s3.4-1.3 5.4 0a5.5 5.5 0 0 1-10.8 0" fill="#2F8FE0"/>
    <circle cx="9" cy="6" r="1.2" fill="#2F6BEB"/><path d="M19 6h5" stroke="#8E9AB3" stroke-width="1.5"/>`,
  towels: `
    <rect x="3" y="20" width="26" height="8" rx="4" fill="#3A9BE8"/><rect x="4" y="12" width="24" height="8" rx="4" fill="#FFC24A"/>
    <rect x="5" y="4" width="22" height="8" rx="4" fill="#FF8FA8"/>
    <path d="M22 4v8M23 12v8M24 20v8" stroke="#FFF" stroke-width="2" opacity=".7"/>`,
  quilt: `
    <rect x="2" y="21" width="28" height="8" rx="4" fill="#7594DF"/><rect x="2.5" y="14" width="27" height="8" rx="4" fill="#8FAAEA"/>
    <path d="M6 14.5C3.5 11 4 6 6.5 4.5c6-1.5 13-1.5 19 0C28 6 28.5 11 26 14.5z" fill="#B4C8F4"/>
    <path d="M9 7.5c4-1 10-1 14 0" fill="none" stroke="#FFF" stroke-width="1.2" stroke-linecap="round" opacity=".7"/>
    <path d="M22 14v8M23 21v8" stroke="#FFF" stroke-width="2" opacity=".6"/>`,
  'desk-lamp': `
    <path d="M10 28 L8 17 L18 8" fill="none" stroke="#6B7896" stroke-width="2" stroke-linejoin="round"/>
    <circle cx="8" cy="17" r="2" fill="#4B5670"/><path d="M19 16l8-8 1.5 1.5-8 8z" fill="#FFE28A"/>
    <path d="M15 5.5a7 7 0 0 1 12 2.5l-8 8a7 7 0 0 1-4-10.5" fill="#F0803C"/>
    <rect x="3" y="27" width="14" height="3" rx="1.5" fill="#4B5670"/>`,
  'full-basket': [
    part('leafy-green', 2, 3, 0.4),
    part('baguette-bread', 18, 1, 0.42),
    part('grapes', 10.5, 3.5, 0.38),
    part('basket', 0, 0, 1),
  ].join(''),
  'fruit-basket': [
    part('banana', 2.5, 2, 0.42),
    part('red-apple', 11, 4.5, 0.34),
    part('grapes', 18, 3, 0.36),
    part('basket', 0, 0, 1),
  ].join(''),
  'ribbon-basket': [
    part('banana', 3, 3, 0.4),
    part('peach', 11.5, 4, 0.34),
    part('melon', 18.5, 4, 0.34),
    part('basket', 0, 0, 1),
    part('ribbon', 10, 19, 0.4),
  ].join(''),
  sesame: [
    [16, 5, 20],
    [7, 12, -40],
    [25, 13, 60],
    [15, 16, -15],
    [6, 23, 30],
    [24, 23, -30],
    [15, 27, 75],
  ]
    .map(
      ([x, y, turn]) =>
        `<path transform="translate(${x} ${y}) rotate(${turn})" d="M0-4.500C2.500-2 3.200 0 3.200 1.500a3.200 3.200 0 0 1-6.400 0C-3.200 0-2.500-2 0-4.500" fill="#E8C27A" stroke="#C99645" stroke-width=".6"/>`,
    )
    .join(''),
  // Without their lawn, whose green is none of the hills'.
  'bare-houses': emoji.icons['houses']!.body.replace(/<path fill="#00f397"[^>]*>/, ''),
  'bare-house': emoji.icons['house-with-garden']!.body.replace(/<path fill="#00f397"[^>]*>/, ''),
  // Other countries have another sign on it.
  'yen-bag': `${emoji.icons['money-bag']!.body.replace(/m1\.72 11\.88[^"]*/, '')}
    <path d="M12.5 17.2l3.34 4.3 3.34-4.3M15.84 21.5v5.2M12.8 21.9h6.08M12.8 24.2h6.08" fill="none"
      stroke="#8c5543" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round"/>`,
  done: disc('#12A15E', 'check-bold'),
  failed: disc('#E0483F', 'x-bold'),
  waiting: disc('#F08A00', 'clock-bold'),
  ended: disc('#8B92A3', 'minus-bold'),
  ordered: ticked('package'),
  'filled-in': ticked('clipboard'),
};

function glyph(name: string, colour: string) {
  const icon = phosphor.icons[name];
  if (!icon) throw new Error(`No icon "${name}"`);
  return icon.body.replaceAll('currentColor', colour).replaceAll('opacity=".2"', 'opacity=".3"');
}

/** "scarf@#E0C097" is a scarf in that colour, and "crate:tangerine" a crate full of them. */
function artwork(name: string): string | undefined {
  const [outer, content] = name.split(':') as [string, string?];
  const [thing, colour] = outer.split('@') as [string, string?];
  const inside = '<!-- content -->';
  const plain = content ? packed[thing]!(inside) : (ownPictures[thing] ?? emoji.icons[thing]?.body);
  const dyed = plain && colour ? dye(plain, colour) : plain;
  return content ? dyed!.replaceAll(inside, artwork(content)!) : dyed;
}

function picture(name: string) {
  const body = artwork(name);
  const box = body && new Resvg(svg({ width: 32, height: 32, body })).getBBox();
  if (!box) throw new Error(`No picture "${name}"`);
  return { body, box };
}

/** Sets a picture on the line `bottom`, whatever empty margin its artwork has. */
function stand([name, x, size]: Thing, bottom: number) {
  const { body, box } = picture(name);
  const scale = size / Math.max(box.width, box.height);
  const left = x - (box.x + box.width / 2) * scale;
  const top = bottom - (box.y + box.height) * scale;
  return `<g transform="translate(${left} ${top}) scale(${scale})">${body}</g>`;
}

function centre(name: string, x: number, y: number, size: number) {
  const { box } = picture(name);
  return stand([name, x, size], y + (size * box.height) / Math.max(box.width, box.height) / 2);
}

// --- composers ---

export function icon(name: string, colour: string, size = 64): Drawing {
  return {
    width: size,
    height: size,
    body: `<g transform="scale(${size / 256})">${glyph(name, colour)}</g>`,
  };
}

/** An icon on a filled circle. */
export function badge(name: string, colour: string, fill: string, size = 88): Drawing {
  const inner = size * 0.56;
  const at = (size - inner) / 2;
  return {
    width: size,
    height: size,
    body: `<circle cx="${size / 2}" cy="${size / 2}" r="${size / 2}" fill="${fill}"/>
      <g transform="translate(${at} ${at}) scale(${inner / 256})">${glyph(name, colour)}</g>`,
  };
}

export function cutout(name: string, size = 96): Drawing {
  return { width: size, height: size, body: centre(name, size / 2, size / 2, size * 0.94) };
}

/** A map marker: its tip is the middle of the lower edge. An icon in its head tells what is there. */
export function marker(width: number, height: number, name?: string, colour = colours.action): Drawing {
  const scale = Math.min(width / 176, height / 224);
  const head = name
    ? `<circle cx="128" cy="104" r="66" fill="#FFF"/>
      <g transform="translate(78 54) scale(${100 / 256})">${glyph(name, colour)}</g>`
    : '';
  return {
    width,
    height,
    body: `<g transform="translate(${width / 2 - 128 * scale} ${height - 240 * scale}) scale(${scale})">
      <circle cx="128" cy="104" r="40" fill="#FFF"/>${glyph('map-pin-fill', colour)}${head}</g>`,
  };
}

/** A picture on a pale square: goods, items, categories. */
export function tile(name: string, tint: string, size = 240): Drawing {
  return {
    width: size,
    height: size,
    body: `<rect width="${size}" height="${size}" fill="${tint}"/>${centre(name, size / 2, size / 2, size * 0.64)}`,
  };
}

/** Up to three pictures on such a square: what a group of things has. */
export function group(names: string[], tint: string, size = 240): Drawing {
  const [top, left, right] = names;
  const [small, half] = [size * 0.36, size / 2];
  const things = right
    ? [
        centre(top!, half, size * 0.34, small),
        centre(left!, size * 0.3, size * 0.66, small),
        centre(right, size * 0.7, size * 0.66, small),
      ]
    : [
        centre(top!, size * 0.34, size * 0.42, small * 1.1),
        centre(left!, size * 0.66, size * 0.58, small * 1.1),
      ];
  return {
    width: size,
    height: size,
    body: `<rect width="${size}" height="${size}" fill="${tint}"/>${things.join('')}`,
  };
}

export function avatar(person: string, tint: string): Drawing {
  return {
    width: 160,
    height: 160,
    body: `<rect width="160" height="160" fill="${tint}"/>${stand([person, 80, 112], 140)}`,
  };
}

/** Two or three pictures on a pale oval, the main one largest. */
export function emptyState([main, right, left]: string[], width = 376, height = 168): Drawing {
  const ground = height / 2 + 60;
  return {
    width,
    height,
    body: `<ellipse cx="${width / 2}" cy="${ground}" rx="${width / 2}" ry="22" fill="#E3E9F3"/>
      ${left ? stand([left, width * 0.2, 88], ground - 2) : ''}
      ${stand([right, width * 0.8, 68], ground + 2)}
      ${stand([main, width * (left ? 0.5 : 0.4), 112], ground + 4)}`,
  };
}

const groundAt = (hills: Hill[], x: number) =>
  Math.min(
    ...hills
      .filter((hill) => Math.abs(x - hill.x) < hill.rx)
      .map(({ x: middle, top, rx, ry }) => top + ry - ry * Math.sqrt(1 - ((x - middle) / rx) ** 2)),
  );

/** The hills, with `far` things half hidden behind them. */
export function land(hills: Hill[], far: Thing[] = []) {
  const behind = far.map((thing) => {
    const [, x, size] = thing;
    const footprint = [-0.45, -0.2, 0, 0.2, 0.45].map((part) => groundAt(hills, x + part * size));
    return stand(thing, Math.max(...footprint) + 3);
  });
  const slopes = hills.map(
    ({ x, top, rx, ry, colour }) =>
      `<ellipse cx="${x}" cy="${top + ry}" rx="${rx}" ry="${ry}" fill="${colour}"/>`,
  );
  return [...behind, ...slopes].join('');
}

export const standing = (hills: Hill[], things: Thing[]) =>
  things.map((thing) => stand(thing, groundAt(hills, thing[1]) + thing[2] * 0.17)).join('');

const rollingHills = (width: number, top: number, [left, right] = [meadow, grove]): Hill[] => [
  { x: width * 0.27, top, rx: width * 0.7, ry: width * 0.4, colour: left! },
  { x: width * 0.75, top: top + width * 0.016, rx: width * 0.56, ry: width * 0.26, colour: right! },
];

const daylight = `<linearGradient id="sky" x2="0" y2="1">
  <stop stop-color="#C0D3FF"/><stop offset="1" stop-color="#E6EEFF"/></linearGradient>`;

interface Scene {
  width: number;
  height: number;
  /** Height of the hilltop over the lower edge. */
  ground: number;
  far?: Thing[];
  near: Thing[];
  /** `none` leaves the sky to the page behind the picture. */
  sky?: 'day' | 'cloudy' | 'plain' | 'none';
  snow?: boolean;
}

export function scene({ width, height, ground, far = [], near, sky = 'plain', snow }: Scene): Drawing {
  const hills = rollingHills(width, height - ground, snow ? ['#FFFFFF', '#F1F5FC'] : undefined);
  const skies = {
    day: `${daylight}<rect width="${width}" height="${height}" fill="url(#sky)"/>
      <circle cx="${width * 0.824}" cy="${height * 0.32}" r="${width * 0.064}" fill="#FFD26B"/>
      <g opacity=".85">${centre('cloud', width * 0.197, height * 0.3, width * 0.13)}</g>
      <g opacity=".7">${centre('cloud', width * 0.695, height * 0.24, width * 0.095)}</g>`,
    cloudy: `<rect width="${width}" height="${height}" fill="${tints.blue}"/>
      ${centre('cloud', width * 0.35, height * 0.2, width * 0.09)}
      ${centre('cloud', width * 0.69, height * 0.18, width * 0.066)}`,
    plain: `<rect width="${width}" height="${height}" fill="${tints.blue}"/>`,
    none: '',
  };
  return { width, height, body: skies[sky] + land(hills, far) + standing(hills, near) };
}

const pennants = ['#FF6B6B', '#FFC24A', '#3ECB8A', '#3AA0F0', '#9B7BE8'];

/** A string of pennants between two lanterns, as for a party. */
function festoon(width: number) {
  const flags = Array.from({ length: 11 }, (_, index) => {
    const x = (width * (index + 0.5)) / 11;
    const y = 30 - 26 * ((2 * x) / width - 1) ** 2;
    return `<path d="M${x - 24} ${y}h48l-24 48z" fill="${pennants[index % 5]}"/>`;
  });
  const lanterns = [0.12, 0.88].map((at) => {
    const x = width * at;
    return `<path d="M${x} 0V90" stroke="#8A5A2B" stroke-width="4"/>${centre('red-paper-lantern', x, 130, 108)}`;
  });
  return `<path d="M0 4Q${width / 2} 56 ${width} 4" fill="none" stroke="#C9A37A" stroke-width="4"/>
    ${flags.join('')}${lanterns.join('')}`;
}

/** Things on a table before a pale wall: what people will do there. */
export function table(
  things: Thing[],
  { wall = tints.orange, top = '#D9A86C', festive = false, width = 750, height = 480 } = {},
): Drawing {
  const edge = height * 0.68;
  const standing = things.map((thing, index) => {
    const [, x, size] = thing;
    // Every second one stands a little nearer.
    const ground = edge + height * (index % 2 ? 0.15 : 0.08);
    return `<ellipse cx="${x}" cy="${ground - 2}" rx="${size * 0.46}" ry="${size * 0.06}" fill="#000" opacity=".14"/>
      ${stand(thing, ground)}`;
  });
  return {
    width,
    height,
    body: `<rect width="${width}" height="${height}" fill="${wall}"/>${festive ? festoon(width) : ''}
      <rect y="${edge}" width="${width}" height="${height - edge}" fill="${top}"/>
      <rect y="${edge}" width="${width}" height="8" fill="#FFF" opacity=".25"/>${standing.join('')}`,
  };
}

/** Wall, table and shadow of a still life. */
const grounds = [
  ['#E3EDFF', '#CEDEFD', '#A9C3F3'],
  ['#FFF2DF', '#FFE2BC', '#EEC48C'],
  ['#E4F6EC', '#CBEBD8', '#A0D3B6'],
  ['#FFEAF2', '#FFD5E3', '#F0AFC6'],
  ['#FBF1E4', '#F1DFC8', '#D9BE9B'],
  ['#F1EDFF', '#DFD7FD', '#BFB1EE'],
] as const;

/** A thing standing on the line `y`, all as shares of the picture's width. */
export type Placed = [name: string, x: number, y: number, share: number];

/** Things on a table before a pale wall; neighbours in a list stand on other grounds. */
export function display(things: Placed[], ground: number, size = 400): Drawing {
  const [wall, top, shade] = grounds[ground % grounds.length]!;
  const standing = things.map(
    ([
      name,
      x,
      y,
      share,
    ]) => `<ellipse cx="${size * x}" cy="${size * (y - 0.005)}" rx="${size * share * 0.46}" ry="${size * share * 0.07}" fill="${shade}"/>
        ${stand([name, size * x, size * share], size * y)}`,
  );
  return {
    width: size,
    height: size,
    body: `<rect width="${size}" height="${size}" fill="${wall}"/>
      <circle cx="${size / 2}" cy="${size * 0.46}" r="${size * 0.31}" fill="#FFF" opacity=".55"/>
      <rect y="${size * 0.7}" width="${size}" height="${size * 0.3}" fill="${top}"/>
      ${standing.join('')}`,
  };
}

/** The thing itself large in the middle, its companions small beside it. */
export function around([main, right, left]: string[]) {
  const things: Placed[] = [[main!, 0.5, 0.84, 0.56]];
  if (right) things.push([right, 0.83, 0.87, 0.2]);
  if (left) things.push([left, 0.17, 0.88, 0.17]);
  return things;
}

export const stillLife = (names: string[], ground: number) => display(around(names), ground);

/** A round view of hills; what stands on them may reach out of the circle. */
export function vignette(far: Thing[], near: Thing[]): Drawing {
  const hills = rollingHills(600, 440);
  return {
    width: 600,
    height: 600,
    body: `${daylight}<clipPath id="round"><circle cx="300" cy="300" r="280"/></clipPath>
      <g clip-path="url(#round)"><rect width="600" height="600" fill="url(#sky)"/>
        <circle cx="430" cy="130" r="40" fill="#FFD26B"/>
        <g opacity=".85">${centre('cloud', 190, 130, 84)}</g>
        ${land(hills, far)}</g>
      ${standing(hills, near)}`,
  };
}

/** What the camera in a smart bin sees: things on the lit floor between its walls. */
export function inside(things: Thing[]): Drawing {
  return {
    width: 600,
    height: 400,
    body: `<rect width="600" height="400" fill="#3C4660"/><path d="M90 0H510V250H90Z" fill="#56627F"/>
      <path d="M90 250H510L600 400H0Z" fill="#7784A3"/>
      <ellipse cx="300" cy="316" rx="220" ry="56" fill="#FFF" opacity=".2"/>
      ${things.map((thing) => stand(thing, 340)).join('')}`,
  };
}

const bannerHills: Hill[] = [
  { x: 484, top: 220, rx: 420, ry: 200, colour: grove },
  { x: 229, top: 242, rx: 240, ry: 180, colour: meadow },
];

/** Dark where the words stand, bright behind the scene. */
const bannerSkies = {
  blue: ['#2459DB', '#3A7BFF'],
  pink: ['#C8405E', '#EC7086'],
  orange: ['#C25508', '#EE8E3A'],
};

const channels = (colour: string) => [1, 3, 5].map((at) => parseInt(colour.slice(at, at + 2), 16));

/** A banner's sky in stripes too alike to see: as a true gradient the file would be twice as large. */
export function bannerSky(
  width: number,
  height: number,
  colour: keyof typeof bannerSkies | readonly [from: string, to: string] = 'blue',
) {
  const [from, to] = (typeof colour === 'string' ? bannerSkies[colour] : colour).map(channels);
  const slant = Math.tan((25 * Math.PI) / 180) * height;
  const stripes = Array.from({ length: 24 }, (_, i) => {
    const mixed = from!.map((channel, c) => Math.round(channel + ((to![c]! - channel) * i) / 23));
    return `<rect x="${((width + slant) * i) / 24}" width="${width + slant}" height="${height}" fill="rgb(${mixed})"/>`;
  });
  return `<g transform="skewX(-25)">${stripes.join('')}</g>`;
}

/** The blue behind the top of a page. */
export const blueTop = (height: number): Drawing => ({ width: 750, height, body: bannerSky(750, height) });

/** White words on the left, the scene on the right. */
export function banner(
  title: string,
  line: string,
  near: Thing[],
  colour: keyof typeof bannerSkies = 'blue',
): Drawing {
  return {
    width: 702,
    height: 286,
    body: `${bannerSky(702, 286, colour)}
      ${land(bannerHills)}${standing(bannerHills, near)}
      ${words(title, 106, 48, 700)}${words(line, 152, 28, 400)}`,
  };
}

const sunnyHill: Hill[] = [{ x: 540, top: 174, rx: 350, ry: 70, colour: '#FFC368' }];

/** Dark words and a scene on warm ground: the neighbourhood looks for partners, or for company. */
export function invitation(title: string, line: string, near: Thing[], height = 232): Drawing {
  return {
    width: 686,
    height,
    body: `<rect width="686" height="${height}" fill="#FFE6C0"/>
      <g transform="translate(0 ${height - 232})">${land(sunnyHill)}${standing(sunnyHill, near)}</g>
      ${words(title, 89, 36, 700, colours.ink)}${words(line, 129, 26, 400, colours.ink2)}`,
  };
}

/** A scene over a long calm ground, on which a form finds room at every phone's width. */
export function calmPoster(title: string, line: string, far: Thing[], near: Thing[]): Drawing {
  const hills: Hill[] = [
    { x: 200, top: 296, rx: 525, ry: 300, colour: meadow },
    { x: 520, top: 322, rx: 1000, ry: 260, colour: grove },
  ];
  return {
    width: 750,
    height: 2240,
    body: `${bannerSky(750, 400, 'blue')}
      <clipPath id="scene"><rect width="750" height="400"/></clipPath>
      <g clip-path="url(#scene)">${land(hills, far)}</g>${standing(hills, near)}
      ${words(title, 130, 56, 700)}${words(line, 184, 28, 400)}
      <rect y="400" width="750" height="1840" fill="#1FB873"/>`,
  };
}

/** The ground of a large button. */
export const buttonGround: Drawing = {
  width: 622,
  height: 100,
  body: `<clipPath id="pill"><rect width="622" height="100" rx="50"/></clipPath>
    <g clip-path="url(#pill)">${bannerSky(622, 100, 'blue')}</g>`,
};

/** A long page of advice: a scene on top, then a card for each point. */
export function poster(
  title: string,
  line: string,
  near: Thing[],
  points: [string, string, string][],
): Drawing {
  const top = 360;
  const cards = points.map(([name, heading, advice], index) => {
    const y = top + 32 + index * 184;
    return `<rect x="32" y="${y}" width="686" height="160" rx="32" fill="${colours.white}"/>
      <rect x="56" y="${y + 24}" width="112" height="112" rx="24" fill="${Object.values(tints)[index % 5]}"/>
      ${centre(name, 112, y + 80, 72)}
      ${words(heading, y + 70, 32, 700, colours.ink, 196)}${words(advice, y + 116, 26, 400, colours.ink2, 196)}`;
  });
  const hills = rollingHills(750, 280);
  return {
    width: 750,
    height: top + 40 + points.length * 184,
    body: `${bannerSky(750, top, 'blue')}
      <clipPath id="scene"><rect width="750" height="${top}"/></clipPath>
      <g clip-path="url(#scene)">${land(hills)}</g>${standing(hills, near)}
      ${words(title, 110, 56, 700)}${words(line, 164, 28, 400)}
      <rect y="${top}" width="750" height="100%" fill="#F4F6FA"/>${cards.join('')}`,
  };
}

/** Lies over the picture of goods that are gone. */
export const soldOut: Drawing = {
  width: 240,
  height: 240,
  body: `<rect width="240" height="240" fill="#141A28" opacity=".12"/>
    <circle cx="120" cy="120" r="72" fill="#141A28" opacity=".66"/>
    ${words('已售罄', 133, 38, 700, colours.white, 63)}`,
};
