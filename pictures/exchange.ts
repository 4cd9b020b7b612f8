/*
 * Builds the pictures for gift cards and for the rewards of codes, as a record from path to SVG
 * drawing. `giftCard` turns each row of `cards` into a square picture and uses `at` to put the
 * bodies of smaller drawings on it, while the rows of `kinds` become plain cutouts. The keys of
 * both tables end up in the paths, so renaming a key renames its picture.
 */
import { colours, cutout, emptyState, icon, invitation, type Drawing } from './compose';
import { outline } from '../server/mall/posters/outline';
import type { CodeRewardKind } from '../src/resources/mall/plugins/exchangeCodes';

/** What is on each gift card, the card's colour and that of the ground. */
const cards: Record<string, [colour: string, ground: string, things: string[]]> = {
  winter: ['#D9483B', '#FFEDE6', ['pot-of-food', 'tangerine']],
  tea: ['#E08A2E', '#FFF2DF', ['bubble-tea', 'cookie']],
  flowers: ['#D9628F', '#FFEAF2', ['bouquet', 'honey-pot']],
  choice: ['#2F7FBF', '#E3EDFF', ['wrapped-gift', 'desk-lamp']],
  breakfast: ['#2F9468', '#E4F6EC', ['dumpling', 'glass-of-milk']],
  crown: ['#C98A1B', '#FFF2DF', ['crown', 'coin']],
  child: ['#7A63C9', '#F1EDFF', ['teddy-bear', 'puzzle-piece']],
  fruit: ['#3D9A4B', '#E4F6EC', ['tangerine', 'red-apple']],
  sleep: ['#5669B8', '#E3EDFF', ['candle', 'soap']],
  home: ['#2E8C94', '#E4F6EC', ['potted-plant', 'umbrella']],
  cat: ['#C76A3A', '#FFF2DF', ['cat-face', 'yarn']],
  year: ['#C4302B', '#FFEDE6', ['basket', 'firecracker']],
  dumpling: ['#5B8C3E', '#E4F6EC', ['dumpling', 'hot-pepper']],
};

/**
 * Sets only the outer size and the ground: the places in `giftCard` are written for 480, such as
 * 240 for the middle, and don't follow it.
 */
const SIZE = 480;
/**
 * Puts a drawing's own origin at `x` and `y`. Its width and height are dropped, so nothing scales
 * or clips it here.
 */
const at = (x: number, y: number, { body }: Drawing) => `<g transform="translate(${x} ${y})">${body}</g>`;

/**
 * A row must list two things: `!` only silences the compiler about a missing one. The pale circles
 * reach to 356 + 150 = 506, past the card's right edge at 44 + 392 = 436, and so need the clip
 * path. The things are drawn after it, unclipped, and `other` lies over `main`.
 */
function giftCard([colour, ground, [main, other]]: (typeof cards)[string]): Drawing {
  // Shapes instead of a `<text>` element, which needs a font when it is rendered: `draw.ts` loads
  // no system fonts.
  const word = outline('礼品卡', 44, 700);
  return {
    width: SIZE,
    height: SIZE,
    body: `<rect width="${SIZE}" height="${SIZE}" fill="${ground}"/>
      <g transform="rotate(-5 240 240)">
        <rect x="44" y="112" width="392" height="256" rx="28" fill="#1F3460" fill-opacity=".12" transform="translate(0 12)"/>
        <clipPath id="card"><rect x="44" y="112" width="392" height="256" rx="28"/></clipPath>
        <g clip-path="url(#card)">
          <rect x="44" y="112" width="392" height="256" fill="${colour}"/>
          <circle cx="356" cy="300" r="150" fill="#FFF" fill-opacity=".16"/>
          <circle cx="356" cy="300" r="104" fill="#FFF" fill-opacity=".18"/>
        </g>
        <g transform="translate(76 186)" fill="#FFF">${word.body}</g>
        <rect x="78" y="206" width="60" height="6" rx="3" fill="#FFF" fill-opacity=".7"/>
        ${at(264, 196, cutout(main!, 172))}${at(184, 270, cutout(other!, 92))}
      </g>`,
  };
}

/**
 * The type demands a picture for each kind of code reward but `goods` and `integral`, and for
 * `point` besides. A kind added to `CodeRewardKind` doesn't compile until it has a row.
 */
const kinds: Record<Exclude<CodeRewardKind, 'goods' | 'integral'> | 'point', string> = {
  card: 'credit-card',
  coupon: 'ticket',
  point: 'coin',
  balance: 'yen-banknote',
  svip: 'crown',
};

export const exchangePictures: Record<string, Drawing> = {
  ...Object.fromEntries(
    Object.entries(cards).map(([name, card]) => [`images/mall/goods/gift-card-${name}`, giftCard(card)]),
  ),
  ...Object.fromEntries(
    Object.entries(kinds).map(([kind, thing]) => [`plugins/exchange/image/${kind}`, cutout(thing, 72)]),
  ),
  'plugins/exchange/image/error': emptyState(['admission-tickets', 'magnifying-glass-tilted-left']),
  'images/mall/home/to-gift-card': cutout('credit-card', 56),
  'images/mall/menu/exchange': icon('qr-code', colours.ink, 52),
  'images/mall/exchange/to-exchange': cutout('admission-tickets', 72),
  'images/mall/exchange/to-gift': invitation(
    '礼品卡',
    '挑一张，把心意发给朋友',
    [
      ['love-letter', 420, 84],
      ['wrapped-gift', 520, 112],
      ['bouquet', 628, 96],
    ],
    190,
  ),
};
