import type { PosterChoice, PosterInfo } from './poster';
import { textColourOn } from '../../base/colour';
import { wrapText } from '../../base/lines';

/** The functions that draw a poster's parts: the app and the server each have their own. */
export interface Brush<Shape> {
  /** Creates an SVG element. */
  draw: (tag: string, attributes: Record<string, string | number>, children?: Shape[]) => Shape;
  /** Draws a line of text; `y` is its baseline. */
  write: (line: Line) => Shape;
  /** The URL of a picture. */
  picture: (path: string) => string;
}

/** A line of text on a poster. */
export interface Line {
  x: number;
  y: number;
  colour: string;
  /** The parts of the line, which may differ in size. */
  words: { text: string; size: number; bold?: boolean }[];
  /** Uses the font for figures, as prices do. */
  figures?: boolean;
  /** Crosses the text out, as old prices are. */
  struck?: boolean;
  /** `x` is the middle of the line, not its start. */
  centred?: boolean;
}

/** A rectangle on a poster. */
export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/**
 * Draws a poster as an SVG; `id` makes its ids unique in the document. The app uses it for the preview, with the
 * phone's fonts. The server uses it for the saved picture, with letters as outlines. So both look the same.
 */
export type PosterDrawing = <Shape>(brush: Brush<Shape>, id?: string) => Shape;

export const posterColours = { ink: '#222227', ink3: '#6B7080', price: '#FF4544' };
const { ink: INK, ink3: INK_3, price: PRICE } = posterColours;

/**
 * The approximate width of a text. It ignores the font, so that lines break at the same places in the app and on the
 * server.
 */
const widthOf = (text: string, size: number) =>
  [...text].reduce(
    // A Chinese character is as wide as it is high; small letters are narrower than digits and capitals.
    (sum, letter) => sum + (letter > '\u2000' ? 1 : /[a-z ,.]/.test(letter) ? 0.55 : 0.68),
    0,
  ) * size;
/** Answers a function that tells whether a line fits into a width. */
export const fitsInto = (maxWidth: number, size: number) => (line: string) => widthOf(line, size) <= maxWidth;

/** The positions of one to five pictures: left, top, width and height as fractions of their area. */
export const arrangements = [
  [[0, 0, 1, 1]],
  [
    [0, 0, 1, 1 / 2],
    [0, 1 / 2, 1, 1 / 2],
  ],
  [
    [0, 0, 1, 1 / 2],
    [0, 1 / 2, 1 / 2, 1 / 2],
    [1 / 2, 1 / 2, 1 / 2, 1 / 2],
  ],
  [
    [0, 0, 1 / 2, 1 / 2],
    [1 / 2, 0, 1 / 2, 1 / 2],
    [0, 1 / 2, 1 / 2, 1 / 2],
    [1 / 2, 1 / 2, 1 / 2, 1 / 2],
  ],
  [
    [0, 0, 1 / 2, 1 / 2],
    [0, 1 / 2, 1 / 2, 1 / 2],
    [1 / 2, 0, 1 / 2, 1 / 3],
    [1 / 2, 1 / 3, 1 / 2, 1 / 3],
    [1 / 2, 2 / 3, 1 / 2, 1 / 3],
  ],
] as [number, number, number, number][][];
/** The gap between pictures, in the drawing's units: a poster is 750 wide. */
const GAP = 6;

/** The parts that all posters have. */
export function partsOf<Shape>({ draw, picture }: Brush<Shape>, id: string) {
  const box = (area: Area, fill: string, radius = 0) => draw('rect', { ...area, fill, rx: radius });
  const image = (path: string, area: Area) =>
    draw('image', { ...area, href: picture(path), preserveAspectRatio: 'xMidYMid slice' });
  /** Pictures in a frame with round corners; the frame may be larger than the pictures. */
  function framed(name: string, frame: Area, radius: number, pictures: Shape[]) {
    const clip = `${id}-${name}`;
    return [
      draw('clipPath', { id: clip }, [box(frame, '#000', radius)]),
      draw('g', { 'clip-path': `url(#${clip})` }, pictures),
    ];
  }
  /** A round picture of a user; users without one get the app's default picture. */
  function avatar(path: string, x: number, y: number, size: number) {
    const area = { x, y, width: size, height: size };
    const face = image(path || '/static/image/my/my-big-head.png', area);
    return framed('avatar', area, size / 2, [box(area, '#FFFFFF'), face]);
  }
  return { box, image, framed, avatar };
}

export const posterArea: Area = { x: 0, y: 0, width: 750, height: 1334 };
export const svgAttributes = { xmlns: 'http://www.w3.org/2000/svg', viewBox: '0 0 750 1334' };

/** Draws the poster of goods, or of a coupon, card or page that is shared in the same way. */
export const posterDrawing =
  (info: PosterInfo, choice: PosterChoice): PosterDrawing =>
  (brush, id = 'poster') =>
    drawGoods(info, choice, brush, id);

function drawGoods<Shape>(info: PosterInfo, choice: PosterChoice, brush: Brush<Shape>, id: string) {
  const { draw, write, picture } = brush;
  const { box, image, framed, ...parts } = partsOf(brush, id);
  const ink = textColourOn(choice.color);
  /** The words of the user who shares the poster. */
  const phrase = info.says ?? '推荐给你';

  /** The pictures of the goods in their arrangement, within an area. */
  function pictures({ x, y, width, height }: Area, radius: number, frame: Area = { x, y, width, height }) {
    // `typesetting` is the number of pictures.
    const pictureAreas = arrangements[choice.typesetting - 1]!;
    const drawn = pictureAreas.map(([left, top, columnWidth, rowHeight], index) => {
      // The pictures divide an area that is one gap larger, and each leaves a gap at its right and lower edge.
      const area = {
        x: x + left * (width + GAP),
        y: y + top * (height + GAP),
        width: columnWidth * (width + GAP) - GAP,
        height: rowHeight * (height + GAP) - GAP,
      };
      return [box(area, '#EDF0F5'), ...(info.pics[index] ? [image(info.pics[index], area)] : [])];
    });
    return framed('goods', frame, radius, drawn.flat());
  }

  const avatar = (x: number, y: number, size: number) => parts.avatar(info.avatar, x, y, size);
  const nickname = (maxWidth: number, size: number) =>
    wrapText(info.nickname, fitsInto(maxWidth, size), 1)[0]!;

  /** The user who shares the poster, in one line: "林晓梅 推荐给你". */
  const sharer = [
    ...avatar(36, 36, 88),
    write({
      x: 144,
      y: 94,
      colour: ink,
      words: [
        { text: `${nickname(540 - widthOf(phrase, 40), 40)} `, size: 40, bold: true },
        { text: phrase, size: 40 },
      ],
    }),
  ];
  /** The user who shares the poster, in two lines. */
  const sharerInTwoLines = (x: number, y: number, maxWidth: number) => [
    ...avatar(x, y, 80),
    write({
      x: x + 100,
      y: y + 34,
      colour: INK,
      words: [{ text: nickname(maxWidth, 32), size: 32, bold: true }],
    }),
    write({ x: x + 100, y: y + 74, colour: INK_3, words: [{ text: phrase, size: 28 }] }),
  ];

  /** The distance between two lines of the name, as a multiple of the font size. */
  const LINE_HEIGHT = 1.36;
  const nameLines = (maxWidth: number, size: number) =>
    wrapText(info.goods_name, fitsInto(maxWidth, size)).filter(Boolean);
  const name = (x: number, y: number, maxWidth: number, size = 42, colour = INK) =>
    nameLines(maxWidth, size).map((text, index) =>
      write({ x, y: y + index * size * LINE_HEIGHT, colour, words: [{ text, size, bold: true }] }),
    );

  /** The price. A price range is printed smaller, to fit. A text in place of a price uses the normal font. */
  function price(x: number, y: number, maxWidth: number) {
    const isNumber = /\d/.test(info.price);
    // The width of a price, as a multiple of its font size. Signs such as "¥" are smaller than the digits: so a price is
    // narrower than other texts, by a factor of 0.86.
    const relativeWidth = widthOf(info.price, 0.86);
    const size = isNumber ? Math.min(68, maxWidth / relativeWidth) : 52;
    const words = info.price
      .split(/(\d[\d.]*)/)
      .filter(Boolean)
      .map((text) => ({ text, size: !isNumber || /\d/.test(text) ? size : size * 0.7, bold: true }));
    return write({ x, y, colour: isNumber ? PRICE : INK, words, figures: isNumber });
  }
  /** The old price, crossed out, or else the note in its place. */
  function oldPrice(x: number, y: number) {
    const text = info.original_price || info.note;
    const struck = Boolean(info.original_price);
    return text ? [write({ x, y, colour: INK_3, words: [{ text, size: 32 }], struck })] : [];
  }

  /** The QR code that opens the page of the goods. */
  const code = (x: number, y: number, size: number) =>
    draw('image', { x, y, width: size, height: size, href: picture(info.qrcode_url) });
  /** The caption of the QR code: `text`, or the fourth text in `extra_mark`, whose other texts aren't drawn. */
  const caption = (x: number, y: number, text: string, more: Partial<Line> = {}) =>
    write({ x, y, colour: INK_3, words: [{ text: info.extra_mark[3] ?? text, size: 28 }], ...more });
  const codeWithCaption = (x: number, y: number, size: number) => [
    code(x, y, size),
    caption(x + size / 2, y + size + 38, '长按识别', { centred: true }),
  ];

  /** The white card of the styles 1 and 4. */
  const card: Area = { x: 32, y: 160, width: 686, height: 1142 };
  /** Each style draws its parts at fixed places: their arguments are x, y, and a width or size. */
  const styles = {
    /** A white card with the pictures on top. */
    1: () => [
      ...sharer,
      box(card, '#FFFFFF', 36),
      // In the frame of the card, so that only the upper corners are round.
      ...pictures({ ...card, height: 686 }, 36, card),
      ...name(68, 916, 614),
      price(68, 1150, 390),
      ...oldPrice(68, 1210),
      ...codeWithCaption(506, 1036, 180),
    ],
    /** Pictures over the full width. */
    2: () => [
      ...pictures({ x: 0, y: 0, width: 750, height: 750 }, 0),
      box({ x: 32, y: 722, width: 686, height: 580 }, '#FFFFFF', 36),
      ...name(68, 798, 614),
      price(68, 956, 614),
      ...oldPrice(68, 1010),
      ...sharerInTwoLines(68, 1160, 270),
      ...codeWithCaption(496, 1018, 190),
    ],
    /** The name in large letters above the pictures. */
    3: () => [
      // A name of one line stands lower than one of two lines.
      ...name(48, nameLines(654, 54).length > 1 ? 112 : 148, 654, 54, ink),
      ...pictures({ x: 48, y: 232, width: 654, height: 654 }, 36),
      box({ x: 48, y: 918, width: 654, height: 368 }, '#FFFFFF', 36),
      price(84, 1020, 350),
      ...oldPrice(84, 1074),
      ...sharerInTwoLines(84, 1160, 240),
      ...codeWithCaption(466, 968, 200),
    ],
    /** A white card with name and price above the pictures. */
    4: () => [
      ...sharer,
      box(card, '#FFFFFF', 36),
      ...name(68, 234, 614),
      price(68, 386, 614),
      ...oldPrice(68, 436),
      ...pictures({ x: 68, y: 466, width: 614, height: 614 }, 28),
      code(68, 1104, 172),
      caption(268, 1200, '长按识别小程序码进入'),
    ],
  };

  const fade = `${id}-fade`;
  return draw('svg', svgAttributes, [
    box(posterArea, choice.color),
    // A layer of white over the chosen colour: transparent at the top, half opaque at the bottom.
    draw('linearGradient', { id: fade, x2: 0, y2: 1 }, [
      draw('stop', { 'stop-color': '#FFF', 'stop-opacity': 0 }),
      draw('stop', { 'stop-color': '#FFF', 'stop-opacity': 0.5, offset: 1 }),
    ]),
    // `type` 2: the background is a gradient.
    ...(choice.type === 2 ? [box(posterArea, `url(#${fade})`)] : []),
    // `as 1`: `style` is declared as any number, and the functions of all four styles have the same type.
    ...styles[choice.style as 1](),
  ]);
}
