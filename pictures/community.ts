/*
 * Draws four tall frames, the ground behind them and a head with things on it. A frame is a string
 * of SVG parts painted in order, so later parts cover earlier ones: the awning lies over the
 * card's top, the sheet over the hills, and the dashes over everything.
 */
import { goldenStatus } from './app';
import { land, standing, type Drawing, type Hill, type Thing } from './compose';

/**
 * The paths of the ticket and of the arrival have their own numbers for this size, so they must
 * change along with it.
 */
const [WIDTH, HEIGHT] = [750, 1334];
const card = (x: number, y: number, width: number, height: number, fill = '#FFFFFF', radius = 36) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${fill}"/>`;

const frame = (body: string): Drawing => ({ width: WIDTH, height: HEIGHT, body });

/** A line between what there is and who has it. */
const dashes = (x: number, y: number, width: number) =>
  `<path d="M${x} ${y}h${width}" stroke="#CDCDCD" stroke-width="2" stroke-dasharray="10 8"/>`;

/** The awning of a stall. */
function awning() {
  // Nine stripes of 78 fill the width from 24 to 726. The odd number gives both ends the same
  // colour.
  const width = 702 / 9;
  const stripes = Array.from({ length: 9 }, (_, at) => {
    const x = 24 + at * width;
    const colour = at % 2 ? '#FFE3C2' : '#FF7B4A';
    // The arc's radius is half a stripe, 39, so each stripe ends in a half circle that reaches
    // down from 168 to 207.
    return `<path d="M${x} 84h${width}v84a${width / 2} ${width / 2} 0 0 1-${width} 0z" fill="${colour}"/>`;
  });
  // The bar comes last to cover the stripes' straight upper edge at 84; it reaches from 48 to 92.
  return `${stripes.join('')}${card(16, 48, 718, 44, '#D9582B', 22)}`;
}

/** Homes and a truck on hills; the sheet's edge is their ground. */
function arrival() {
  const hills: Hill[] = [
    { x: 190, top: 268, rx: 480, ry: 160, colour: '#FFC368' },
    { x: 600, top: 256, rx: 440, ry: 160, colour: '#FFB04D' },
  ];
  const things: Thing[] = [
    ['evergreen-tree', 66, 96],
    ['bare-house', 190, 150],
    ['deciduous-tree', 310, 112],
    ['delivery-truck', 470, 168],
    ['full-basket', 634, 110],
  ];
  // The ellipses get narrower below their middles, at 428 and 416. The two rectangles carry their
  // colours on to the lower edge, so the strips beside the sheet stay filled.
  return `<circle cx="600" cy="110" r="46" fill="#FFD26B"/>${land(hills)}
    <path d="M0 420h375v914H0z" fill="#FFC368"/><path d="M375 420h375v914H375z" fill="#FFB04D"/>${standing(hills, things)}`;
}

/** A ticket: its stub has the code. */
const ticket = `<path d="M68 56H682a36 36 0 0 1 36 36V966a32 32 0 0 0 0 64V1266a36 36 0 0 1-36 36H68a36 36 0 0 1-36-36V1030a32 32 0 0 0 0-64V92a36 36 0 0 1 36-36" fill="#FFFFFF"/>
  <path d="M68 56H682a36 36 0 0 1 36 36V236H32V92a36 36 0 0 1 36-36" fill="#BF3433"/>`;

/** A list on a clipboard. */
const clipboard = `${card(24, 92, 702, 1218, '#C98A4B')}${card(52, 136, 646, 1146, '#FFFFFF', 20)}
  ${card(245, 60, 260, 96, '#6B7896', 24)}${card(325, 28, 100, 72, '#6B7896', 36)}
  <circle cx="375" cy="66" r="14" fill="#C98A4B"/>`;

/**
 * The dashes of `style3` are at 998, the middle of the ticket's notches from 966 to 1030. The
 * sheet of `style2` ends at 330 + 1050 = 1380, below the picture, so its lower corners are cut
 * off.
 */
export const communityPictures: Record<string, Drawing> = {
  'images/mall/community/head': goldenStatus([
    ['basket', 590, 76],
    ['deciduous-tree', 690, 104],
  ]),
  'images/mall/community/style1': frame(card(32, 110, 686, 1192) + awning() + dashes(64, 1012, 622)),
  'images/mall/community/style2': frame(arrival() + card(32, 330, 686, 1050) + dashes(64, 1032, 622)),
  'images/mall/community/style3': frame(ticket + dashes(72, 998, 606)),
  'images/mall/community/style4': frame(clipboard + dashes(88, 1002, 574)),
  /** What lies behind the frames. */
  'images/mall/community/ground': frame(
    `<rect width="${WIDTH}" height="${HEIGHT}" fill="#FFE6C0"/>
     <circle cx="120" cy="150" r="180" fill="#FFD98A" opacity=".6"/>
     ${land([
       { x: 180, top: 560, rx: 620, ry: 900, colour: '#B9E5C3' },
       { x: 640, top: 760, rx: 560, ry: 800, colour: '#8FD6A6' },
     ])}`,
  ),
};
