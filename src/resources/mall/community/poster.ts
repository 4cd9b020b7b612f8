import { endText, districtText, type CommunityActivity, type Middleman } from './activity';
import { thresholdOf } from './dashboard';
import { mall } from '../../base/call';
import { wrapText } from '../../base/lines';
import type { Poster } from '../posters/poster';
import {
  posterColours,
  svgAttributes,
  partsOf,
  posterArea,
  fitsInto,
  type Area,
  type Brush,
  type PosterDrawing,
} from '../posters/posterDrawing';

interface PosterGoods {
  id: number;
  name: string;
  cover_pic: string;
  min_price: string;
}

/** The content of a captain's poster for a group buy, and the options for its design. */
export interface ActivityPoster {
  /** The colours and styles (numbers as texts) that the captain can choose from, and the mall's own background. */
  config: { color: string[]; activity_poster_style: string[]; image_bg: string };
  /** The captain's picture, and the QR code that opens the group. */
  info: { avatar?: string; qrcode_url?: string };
  middleman: Pick<Middleman, 'name' | 'province' | 'city' | 'district' | 'location'>;
  activity: CommunityActivity & { goods_list: PosterGoods[] };
}

export interface ActivityPosterChoice {
  color: string;
  /** 1 to 4: each style has its own frame. */
  style: number;
  /** The background: 1 a colour, 3 the mall's picture (`MALL_PICTURE`). Only posters of goods have 2, a gradient. */
  type: number;
}

const MALL_PICTURE = 3;

/** A captain's group in a group buy; `middleman_id` 0 stands for the user's own. */
type Group = { activity_id: number | string; middleman_id: number | string };
export const activityPoster = mall<Group, ActivityPoster>('community.poster', {
  gone: { activity: '所选活动不存在' },
  method: 'GET',
});
/** The poster as a picture that the server has drawn. */
export const drawnActivityPoster = mall<Group & ActivityPosterChoice, Poster>('community.poster_share');

/**
 * The cells of the poster's grid: up to six goods. With five of them the last cell is empty, and invites to see more.
 */
export function posterCells<T>(goods: T[]): (T | undefined)[] {
  const firstSix = goods.slice(0, 6);
  return firstSix.length === 5 ? [...firstSix, undefined] : firstSix;
}

/** The layout within a style's frame, in units of the drawing, which is 750 wide. */
interface FrameLayout {
  /** The baseline of the title. */
  title: number;
  /** The title is white. */
  white?: boolean;
  /** The area of the goods. */
  goods: Area;
  /** The top of the captain's data and the QR code. */
  foot: number;
  /** The goods always stand one below the other. Without this, four or more stand in two or three columns. */
  rows?: boolean;
}
const frameLayouts: Record<number, FrameLayout> = {
  1: { title: 262, goods: { x: 64, y: 344, width: 622, height: 640 }, foot: 1044 },
  2: { title: 404, goods: { x: 64, y: 484, width: 622, height: 520 }, foot: 1060 },
  3: { title: 150, white: true, goods: { x: 72, y: 300, width: 606, height: 630 }, foot: 1036 },
  4: { title: 236, goods: { x: 88, y: 322, width: 574, height: 650 }, foot: 1030, rows: true },
};

const CELL_GAP = 16;
/** The middle of the drawing. */
const CENTRE_X = 375;
const { ink, ink3, price } = posterColours;

/** Shortens a text to one line of this width. */
const firstLine = (text: string, width: number, size: number) => wrapText(text, fitsInto(width, size), 1)[0]!;

/** Functions that write a text in one size and colour, and a price. `y` is the baseline. */
function writersOf<Shape>({ write }: Brush<Shape>) {
  const writeText = (text: string, x: number, y: number, size: number, colour = ink3, more = {}) =>
    write({ x, y, colour, words: [{ text, size }], ...more });
  const writePrice = (yuan: string, x: number, y: number) =>
    write({
      x,
      y,
      colour: price,
      figures: true,
      words: [
        { text: '¥', size: 26, bold: true },
        { text: yuan, size: 38, bold: true },
      ],
    });
  return { writeText, writePrice };
}

/** Draws the goods into their area of the frame, one below the other or in columns. */
function drawGoods<Shape>(
  goodsList: PosterGoods[],
  { goods, rows }: FrameLayout,
  brush: Brush<Shape>,
  id: string,
) {
  // `framed` rounds the corners of a picture.
  const { box, image, framed } = partsOf(brush, id);
  const { writeText, writePrice } = writersOf(brush);
  const cells = posterCells(goodsList);
  const inRows = rows || cells.length < 4;
  const columns = inRows ? 1 : cells.length === 4 ? 2 : 3;
  // The size of a cell with the gap after it.
  const columnWidth = (goods.width + CELL_GAP) / columns;
  const rowHeight = Math.min(
    inRows ? 220 : 400,
    (goods.height + CELL_GAP) / Math.ceil(cells.length / columns),
  );
  return cells.flatMap((cell, index) => {
    const area = {
      x: goods.x + (index % columns) * columnWidth,
      y: goods.y + Math.floor(index / columns) * rowHeight,
      width: columnWidth - CELL_GAP,
      height: rowHeight - CELL_GAP,
    };
    const { x, y } = area;
    if (!cell)
      return [
        box(area, '#FFF2DF', 20),
        writeText('更多好物', x + area.width / 2, y + area.height / 2, 30, ink, { centred: true }),
        writeText('扫码看看', x + area.width / 2, y + area.height / 2 + 40, 26, ink3, { centred: true }),
      ];
    const cover = inRows
      ? { x, y, width: area.height, height: area.height }
      : { ...area, height: area.height - 92 };
    // Name and price stand beside the picture in rows, and below it in columns.
    const [textLeft, textWidth] = inRows
      ? [x + area.height + 24, area.width - area.height - 24]
      : [x, area.width];
    const nameBaseline = inRows ? y + area.height / 2 - 8 : y + area.height - 54;
    return [
      ...framed(`goods-${index}`, cover, 20, [box(cover, '#EDF0F5'), image(cell.cover_pic, cover)]),
      // In narrow columns the praise after the comma is left out of a name.
      inRows
        ? writeText(firstLine(cell.name, textWidth, 28), textLeft, nameBaseline, 28, ink)
        : writeText(firstLine(cell.name.split('，')[0]!, textWidth, 26), textLeft, nameBaseline, 26, ink),
      writePrice(cell.min_price, textLeft, nameBaseline + 46),
    ];
  });
}

/** Draws the poster of a captain's group; `frame` is the picture of the chosen style, empty until it is loaded. */
export const activityDrawing =
  (poster: ActivityPoster, choice: ActivityPosterChoice, frame: string): PosterDrawing =>
  (brush, id = 'poster') =>
    drawActivity(poster, choice, frame, brush, id);

/**
 * `frame` is the picture around the whole poster. `brush` has the functions that draw: the app and the server each have
 * their own. `id` makes the ids in the drawing unique in the document.
 */
function drawActivity<Shape>(
  { config, info, middleman, activity }: ActivityPoster,
  choice: ActivityPosterChoice,
  frame: string,
  brush: Brush<Shape>,
  id: string,
) {
  const { draw, write } = brush;
  const { box, image, avatar } = partsOf(brush, id);
  const layout = frameLayouts[choice.style]!;
  const { title, white, goods, foot } = layout;
  const { writeText } = writersOf(brush);
  const goodsParts = drawGoods(activity.goods_list, layout, brush, id);
  return draw('svg', svgAttributes, [
    choice.type === MALL_PICTURE ? image(config.image_bg, posterArea) : box(posterArea, choice.color),
    ...(frame ? [image(frame, posterArea)] : []),
    // The title; below it the minimum and the end of the group buy.
    write({
      x: CENTRE_X,
      y: title,
      colour: white ? '#FFFFFF' : ink,
      centred: true,
      words: [{ text: firstLine(activity.title, 560, 52), size: 52, bold: true }],
    }),
    writeText(
      [thresholdOf(activity), endText(activity)].filter(Boolean).join('，'),
      CENTRE_X,
      title + 50,
      28,
      white ? '#FFFFFF' : ink3,
      { centred: true },
    ),
    ...goodsParts,
    // The captain; below that the place where the goods are picked up.
    ...(info.avatar ? avatar(info.avatar, goods.x, foot, 88) : []),
    write({
      x: goods.x + 108,
      y: foot + 38,
      colour: ink,
      words: [
        { text: `${firstLine(middleman.name, 190, 34)} `, size: 34, bold: true },
        { text: '团长', size: 28 },
      ],
    }),
    writeText('邀请你一起拼团', goods.x + 108, foot + 78, 26),
    ...(middleman.location
      ? [districtText(middleman), ...wrapText(`${middleman.location}提货`, fitsInto(390, 26))]
      : []
    ).flatMap((text, line) => (text ? [writeText(text, goods.x, foot + 140 + line * 38, 26, ink)] : [])),
    // The QR code at the right.
    ...(info.qrcode_url
      ? [
          image(info.qrcode_url, { x: goods.x + goods.width - 190, y: foot, width: 190, height: 190 }),
          writeText('长按识别参团', goods.x + goods.width - 95, foot + 222, 24, ink3, { centred: true }),
        ]
      : []),
  ]);
}
