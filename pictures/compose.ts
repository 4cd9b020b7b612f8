import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { icons as emoji } from '@iconify-json/fluent-emoji-flat';
import { icons as phosphor } from '@iconify-json/ph';
import { Resvg } from '@resvg/resvg-js';
import { dye } from './dye';
import { fontOf, outline } from '../server/mall/posters/outline';
import { ownColour } from '../src/resources/base/colour';

/** An SVG drawing; sizes are layout units (750 = width of the phone). */
export interface Drawing {
  width: number;
  height: number;
  body: string;
  /** Saves the PNG with all its colours, not 256: a long gradient would show stripes. */
  allColours?: boolean;
}

/** A picture that stands on the ground; `x` is its middle, `size` its longer side. */
export type Thing = [name: string, x: number, size: number];

/** A hill: an ellipse with these radii. Its highest point is at `x` and `top`. */
export interface Hill {
  x: number;
  top: number;
  rx: number;
  ry: number;
  colour: string;
}

const styles = readFileSync(join(import.meta.dirname, '../src/styles/colours.css'), 'utf8');
const own = (name: string) => ownColour(styles, name);

export const colours = {
  action: own('action'),
  mark: own('mark'),
  tint: own('tint'),
  pale: own('pale'),
  deep: own('deep'),
  faint: own('faint'),
  line: '#E9ECF2',
  ink: '#222227',
  ink2: '#555B68',
  ink3: '#6B7080',
  green: '#0FA35C',
  orange: '#F08A00',
  red: '#C9302C',
  /** The payment provider's colour, independent of the app's. */
  alipay: '#3A7BFF',
  white: '#FFFFFF',
};

/** Pale colours behind things, independent of the app's own colours. */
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

/** A bin with the sign of real bins; harmful waste has a skull, as its real sign, a cross, would read as "wrong". */
const bin = (colour: string, sign: string) => `
  <rect x="5" y="8" width="22" height="22" rx="3" fill="${colour}"/>
  <rect x="3" y="4" width="26" height="5" rx="2" fill="${colour}"/>
  <rect x="3" y="4" width="26" height="5" rx="2" fill="#000" opacity=".22"/>
  <rect x="12" y="2" width="8" height="2.5" rx="1" fill="${colour}"/>
  <g transform="translate(9.5 12.5) scale(.05)">${glyph(sign, '#FFF')}</g>`;

const disc = (colour: string, name: string) => `
  <circle cx="16" cy="16" r="15" fill="${colour}"/>
  <g transform="translate(6 6) scale(.078)">${glyph(name, '#FFF')}</g>`;

/** An emoji as a piece of a larger picture. */
const emojiAt = (name: string, x: number, y: number, scale: number) =>
  `<g transform="translate(${x} ${y}) scale(${scale})">${emoji.icons[name]!.body}</g>`;

const ownPictures: Record<string, string> = {
  'bin-recyclable': bin('#2F6BEB', 'recycle-bold'),
  'bin-kitchen': bin('#12995A', 'fish-simple-bold'),
  'bin-harmful': bin('#E0483F', 'skull-bold'),
  'bin-other': bin('#7A8194', 'arrows-split-bold'),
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
  'full-basket': [
    emojiAt('leafy-green', 2, 3, 0.4),
    emojiAt('baguette-bread', 18, 1, 0.42),
    emojiAt('grapes', 10.5, 3.5, 0.38),
    emojiAt('basket', 0, 0, 1),
  ].join(''),
  'tangerine-crate': [
    emojiAt('tangerine', 1.5, 2, 0.36),
    emojiAt('tangerine', 19, 2, 0.36),
    emojiAt('tangerine', 10, 0, 0.38),
    `<path d="M2 12h28v18H2z" fill="#8F5A2E"/>
    <path d="M1 11.5h30v5H1zM1 18h30v5H1zM1 24.5h30v5H1z" fill="#E0A15C"/>
    <path d="M3 11.5h3.5v18H3zM25.5 11.5H29v18h-3.5z" fill="#C98442"/>`,
  ].join(''),
  'rice-sack': `
    <path d="M8 6c-1-2-1.5-4 0-4h16c1.5 0 1 2 0 4 4 5 5.5 11 5 18-.3 4-2 6-5 6H8c-3 0-4.7-2-5-6-.5-7 1-13 5-18" fill="#E6D3AE"/>
    <path d="M8 6c-4 5-5.5 11-5 18 .3 4 2 6 5 6h2C5 24 6 12 11 6z" fill="#D3BB8E"/><path d="M8 5h16v2H8z" fill="#B5462F"/>
    <circle cx="16" cy="18" r="7" fill="#FFF6E2"/>${emojiAt('sheaf-of-rice', 11, 13, 0.31)}`,
  // Without the lawn, whose green doesn't match the hills.
  'bare-house': withoutLawn('house-with-garden'),
  'bare-houses': withoutLawn('houses'),
  // The original bag shows a dollar sign.
  'yen-bag': `${emoji.icons['money-bag']!.body.replace(/m1\.72 11\.88[^"]*/, '')}
    <path d="M12.5 17.2l3.34 4.3 3.34-4.3M15.84 21.5v5.2M12.8 21.9h6.08M12.8 24.2h6.08" fill="none"
      stroke="#8c5543" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round"/>`,
  done: disc('#12A15E', 'check-bold'),
  failed: disc('#E0483F', 'x-bold'),
  waiting: disc('#F08A00', 'clock-bold'),
  ended: disc('#8B92A3', 'minus-bold'),
};

function withoutLawn(name: string) {
  return emoji.icons[name]!.body.replace(/<path fill="#00f397"[^>]*>/, '');
}

function glyph(name: string, colour: string) {
  const icon = phosphor.icons[name];
  if (!icon) throw new Error(`No icon "${name}"`);
  // Icons named "…-duotone" have a pale area: it is drawn a bit stronger.
  return icon.body.replaceAll('currentColor', colour).replaceAll('opacity=".2"', 'opacity=".3"');
}

/** The drawing of a picture, "scarf", or of one in another colour, "scarf@#E0C097". */
function artwork(name: string) {
  const [thing, colour] = name.split('@') as [string, string?];
  const plain = ownPictures[thing] ?? emoji.icons[thing]?.body;
  return plain && colour ? dye(plain, colour) : plain;
}

function picture(name: string) {
  const body = artwork(name);
  const box = body && new Resvg(svg({ width: 32, height: 32, body })).getBBox();
  if (!box) throw new Error(`No picture "${name}"`);
  return { body, box };
}

/** Places a picture on the line `bottom`, without the empty margin of its drawing. */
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
  const margin = (size - inner) / 2;
  return {
    width: size,
    height: size,
    body: `<circle cx="${size / 2}" cy="${size / 2}" r="${size / 2}" fill="${fill}"/>
      <g transform="translate(${margin} ${margin}) scale(${inner / 256})">${glyph(name, colour)}</g>`,
  };
}

export function cutout(name: string, size = 96): Drawing {
  return { width: size, height: size, body: centre(name, size / 2, size / 2, size * 0.94) };
}

/** A map marker: its tip is the middle of the lower edge. `name` is an icon for its head. */
export function marker(width: number, height: number, name?: string, colour = colours.action): Drawing {
  // The pin of the icon is 176 wide and 224 high; its head has its middle at (128, 104), its tip is at (128, 240).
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

/** A picture on a pale square. */
export function tile(name: string, tint: string, size: number): Drawing {
  return {
    width: size,
    height: size,
    body: `<rect width="${size}" height="${size}" fill="${tint}"/>${centre(name, size / 2, size / 2, size * 0.64)}`,
  };
}

/** Two or three pictures on a pale oval, the main one largest. */
export function emptyState([main, right, left]: string[], width = 376, height = 168): Drawing {
  const groundY = height / 2 + 60;
  return {
    width,
    height,
    body: `<ellipse cx="${width / 2}" cy="${groundY}" rx="${width / 2}" ry="22" fill="#E3E9F3"/>
      ${left ? stand([left, width * 0.2, 88], groundY - 2) : ''}
      ${stand([right, width * 0.8, 68], groundY + 2)}
      ${stand([main, width * (left ? 0.5 : 0.4), 112], groundY + 4)}`,
  };
}

/** The y of the hills' outline at `x`. Where hills overlap, the highest one counts: it has the smallest y. */
const outlineAt = (hills: Hill[], x: number) =>
  Math.min(
    ...hills
      .filter((hill) => Math.abs(x - hill.x) < hill.rx)
      .map(({ x: middle, top, rx, ry }) => top + ry - ry * Math.sqrt(1 - ((x - middle) / rx) ** 2)),
  );

/** Hills, with `far` things half hidden behind them. */
export function land(hills: Hill[], far: Thing[] = []) {
  const behind = far.map((thing) => {
    const [, x, size] = thing;
    // Five points from the left to the right edge of the thing. It stands at the lowest of them, and the hills are
    // drawn over it: so there is no gap below it.
    const outlineBelow = [-0.45, -0.2, 0, 0.2, 0.45].map((share) => outlineAt(hills, x + share * size));
    return stand(thing, Math.max(...outlineBelow) + 3);
  });
  const slopes = hills.map(
    ({ x, top, rx, ry, colour }) =>
      `<ellipse cx="${x}" cy="${top + ry}" rx="${rx}" ry="${ry}" fill="${colour}"/>`,
  );
  return [...behind, ...slopes].join('');
}

/** Things on the front slope of the hills: they stand a bit below the outline. */
export const standing = (hills: Hill[], things: Thing[]) =>
  things.map(([name, x, size]) => stand([name, x, size], outlineAt(hills, x) + size * 0.17)).join('');

/** Things on hills with a transparent sky: the page behind the picture shows through. */
export const hillside = (width: number, height: number, hills: Hill[], things: Thing[] = []): Drawing => ({
  width,
  height,
  body: land(hills) + standing(hills, things),
});

/** Hills in golden colours, for pictures on the mall's orange. */
export const golden = (...hills: [x: number, top: number, rx: number, ry: number][]) =>
  hills.map(([x, top, rx, ry], i): Hill => ({ x, top, rx, ry, colour: i % 2 ? '#FFB04D' : '#FFC368' }));

const rollingHills = (width: number, top: number): Hill[] => [
  { x: width * 0.27, top, rx: width * 0.7, ry: width * 0.4, colour: meadow },
  { x: width * 0.75, top: top + width * 0.016, rx: width * 0.56, ry: width * 0.26, colour: grove },
];

const daylight = `<linearGradient id="sky" x2="0" y2="1">
  <stop stop-color="#C0D3FF"/><stop offset="1" stop-color="#E6EEFF"/></linearGradient>`;

interface Scene {
  width: number;
  height: number;
  /** Height of the hilltop above the lower edge. */
  ground: number;
  far?: Thing[];
  near: Thing[];
  /** `none` is transparent. */
  sky?: 'day' | 'cloudy' | 'plain' | 'none';
}

export function scene({ width, height, ground, far = [], near, sky = 'plain' }: Scene): Drawing {
  const hills = rollingHills(width, height - ground);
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

/** Goods on a table before a pale wall: the first picture large in the middle, the others small beside it. */
export function stillLife(names: string[], [wall, top, shade]: [wall: string, top: string, shade: string]) {
  // For each picture: its middle and its lower edge, and its size, as shares of the whole.
  const places = [
    [0.5, 0.84, 0.56],
    [0.83, 0.87, 0.2],
    [0.17, 0.88, 0.17],
  ] as const;
  const size = 400;
  const things = names.map((name, index) => {
    const [x, y, share] = places[index]!;
    return `<ellipse cx="${size * x}" cy="${size * (y - 0.005)}" rx="${size * share * 0.46}" ry="${size * share * 0.07}" fill="${shade}"/>
      ${stand([name, size * x, size * share], size * y)}`;
  });
  return {
    width: size,
    height: size,
    body: `<rect width="${size}" height="${size}" fill="${wall}"/>
      <circle cx="${size / 2}" cy="${size * 0.46}" r="${size * 0.31}" fill="#FFF" opacity=".55"/>
      <rect y="${size * 0.7}" width="${size}" height="${size * 0.3}" fill="${top}"/>
      ${things.join('')}`,
  };
}

/** Hills in a circle; `near` things may extend beyond it. */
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

/** Red, green and blue of a colour such as "#0FA35C", each from 0 to 255. */
export const channels = (colour: string) =>
  [1, 3, 5].map((start) => parseInt(colour.slice(start, start + 2), 16));

/**
 * The background at the top of a page: a gradient of 24 stripes, too similar to be seen. A real gradient would double
 * the file's size.
 */
export function pageTop(height: number): Drawing {
  const [from, to] = [colours.deep, colours.mark].map(channels);
  const width = 750;
  const slant = Math.tan((25 * Math.PI) / 180) * height;
  const stripes = Array.from({ length: 24 }, (_, i) => {
    const mixed = from!.map((channel, c) => Math.round(channel + ((to![c]! - channel) * i) / 23));
    return `<rect x="${((width + slant) * i) / 24}" width="${width + slant}" height="${height}" fill="rgb(${mixed})"/>`;
  });
  return { width, height, body: `<g transform="skewX(-25)">${stripes.join('')}</g>` };
}

/** A line of text, drawn as shapes. */
function words(text: string, y: number, size: number, weight: number, colour: string) {
  const missing = [...text].find((letter) => !fontOf(letter));
  if (missing) throw new Error(`No letter "${missing}"`);
  return `<g transform="translate(36 ${y})" fill="${colour}">${outline(text, size, weight).body}</g>`;
}

/** `sunnyHill` fits a banner of this height. In others it moves with the lower edge. */
const SUNNY_BANNER_HEIGHT = 232;
const sunnyHill: Hill[] = [{ x: 540, top: 174, rx: 350, ry: 70, colour: '#FFC368' }];

/** A banner: a title and a line of text, and things on a hill. */
export function invitation(title: string, line: string, near: Thing[], height: number): Drawing {
  return {
    width: 686,
    height,
    body: `<rect width="686" height="${height}" fill="#FFE6C0"/>
      <g transform="translate(0 ${height - SUNNY_BANNER_HEIGHT})">${land(sunnyHill)}${standing(sunnyHill, near)}</g>
      ${words(title, 89, 36, 700, colours.ink)}${words(line, 129, 26, 400, colours.ink2)}`,
  };
}
