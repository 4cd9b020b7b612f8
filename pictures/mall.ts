import { outline } from '../server/mall/posters/outline';
import type { CodeRewardKind } from '../src/resources/mall/plugins/exchangeCodes';
import type { RewardKind } from '../src/resources/mall/plugins/fission';
import {
  badge,
  colours,
  cutout,
  emptyState,
  golden,
  hillside,
  icon,
  invitation,
  land,
  standing,
  tile,
  tints,
  type Drawing,
  type Hill,
  type Thing,
} from './compose';

// Things are named by their emoji: "coin", or "scissors@#5B8DEF" in another colour. "done", "ended", "failed" and
// "waiting" are round signs. `['coin', 462, 56]` is 56 large, with its middle at x = 462. The numbers of hills, as in
// `golden`, are x, top, and the radii `rx` and `ry`.

const { alipay, green, ink, orange, pale, red, white } = colours;

/** Pictures of rewards in prize games and for codes. */
const rewards: Record<RewardKind, string> = {
  cash: 'red-envelope',
  coupon: 'ticket',
  card: 'credit-card',
  balance: 'yen-banknote',
  integral: 'coin',
  goods: 'wrapped-gift',
};
const codeRewards: Record<Exclude<CodeRewardKind, 'goods' | 'integral'> | 'point', string> = {
  card: 'credit-card',
  coupon: 'ticket',
  point: 'coin',
  balance: 'yen-banknote',
  svip: 'crown',
};

/** Icons of the user center's menu, in a dark grey that suits the app's colours and the mall's. */
const menu = {
  coupon: 'ticket',
  card: 'gift',
  favourite: 'heart',
  foot: 'footprints',
  address: 'map-pin',
  level: 'crown-simple',
  form: 'clipboard-text',
};

/** Pictures for earning commission: amounts, roles, and the conditions for a higher level. */
const earning: Record<string, [thing: string, tint: string]> = {
  'img-bonus-price': ['handshake', tints.pink],
  'img-stock-price': ['chart-increasing', pale],
  'img-region-price': ['world-map', tints.orange],
  'target-ship': ['receipt', pale],
  'target-money': ['yen-bag', tints.orange],
  'target-goods': ['shopping-bags', tints.green],
  'level-people': ['busts-in-silhouette@#F0803C', tints.orange],
  'level-total': ['coin', tints.green],
  'level-money': ['yen-banknote', pale],
  'level-ship': ['shopping-bags', tints.pink],
  'level-share': ['megaphone', tints.violet],
};

/** An invisible hill that serves as a straight line for things to stand on; any large `radius` will do. */
const edge = (x: number, top: number, radius: number): Hill[] => [
  { x, top, rx: radius, ry: radius, colour: 'none' },
];

/** Things on golden hills, each with its shadow. */
function sunny(things: Thing[]): Drawing {
  const ground = 224;
  const shadows = things.map(
    ([, x, size]) =>
      `<ellipse cx="${x}" cy="${ground + size * 0.16}" rx="${size * 0.5}" ry="${size * 0.06}" fill="#8A4B00" opacity=".3"/>`,
  );
  const hills = golden([440, 220, 360, 160], [690, 210, 330, 150]);
  return {
    width: 686,
    height: 276,
    body: land(hills) + shadows.join('') + standing(edge(343, ground, 1e5), things),
  };
}

/**
 * The background of a card, whose colour shows through, with space for text on the left. `light` is an SVG shape behind
 * the hills.
 */
const onCard = (height: number, hills: Hill[], things: Thing[], light = ''): Drawing => ({
  width: 686,
  height,
  body: `<clipPath id="card"><rect width="686" height="${height}"/></clipPath>${light}
    <g clip-path="url(#card)">${land(hills)}</g>${standing(hills, things)}`,
});

/** A round stamp with text, shown over the goods of a group buy that is over. */
function stamp(text: string, colour: string): Drawing {
  const words = outline(text, 25, 700);
  return {
    width: 120,
    height: 120,
    body: `<g transform="rotate(-18 60 60)" fill="${colour}" stroke="none">
      <circle cx="60" cy="60" r="55" fill="#FFF" fill-opacity=".85" stroke="${colour}" stroke-width="4"/>
      <circle cx="60" cy="60" r="48" fill="none" stroke="${colour}" stroke-width="1.5" stroke-dasharray="5 4"/>
      <g transform="translate(${60 - words.width / 2} 69)">${words.body}</g></g>`,
  };
}

/** The background behind the members of a group buy; without `things` if four members fill the row. */
const behindGroup = (things: Thing[]) =>
  hillside(
    686,
    300,
    [
      { x: 190, top: 84, rx: 430, ry: 250, colour: '#FFE3AF' },
      { x: 600, top: 118, rx: 400, ry: 250, colour: '#FFD590' },
    ],
    things,
  );

/** Pictures of the mall and its sales, by their paths. */
export const mallPictures: Record<string, Drawing> = {
  ...Object.fromEntries(
    Object.entries(menu).map(([name, line]) => [`static/image/mall/menu/${name}`, icon(line, ink, 52)]),
  ),

  'static/image/mall/pay-code': hillside(
    750,
    200,
    // A card covers this picture from 128 below its top, and so most of the first hill.
    [
      { x: 160, top: 124, rx: 120, ry: 40, colour: '#FFB04D' },
      ...golden([560, 98, 330, 150], [740, 86, 260, 170]),
    ],
    [
      ['shopping-bags', 154, 108],
      ['receipt', 578, 100],
      ['coin', 662, 78],
    ],
  ),
  'static/image/mall/balance/locked': emptyState(['locked', 'done', 'key']),
  'static/image/mall/balance/forgotten': emptyState(['locked-with-key', 'speech-balloon', 'thinking-face']),

  'static/image/mall/member/none-card': onCard(320, golden([590, 236, 290, 150], [700, 256, 230, 130]), [
    ['wrapped-gift', 492, 84],
    ['shopping-cart', 598, 138],
  ]),
  'static/image/mall/member/banner': invitation(
    '购物就能升级',
    '折扣、好券和礼物都在等你',
    [
      ['balloon', 430, 92],
      ['wrapped-gift', 520, 106],
      ['crown', 624, 96],
    ],
    190,
  ),
  'static/image/mall/member-card/scene': onCard(
    312,
    [
      { x: 330, top: 264, rx: 260, ry: 90, colour: '#FFB04D' },
      { x: 590, top: 226, rx: 330, ry: 140, colour: '#FFC368' },
    ],
    [
      ['crown', 534, 184],
      ['coin', 462, 56],
      ['wrapped-gift', 630, 72],
    ],
    '<circle cx="534" cy="140" r="118" fill="#FFF" opacity=".4"/>',
  ),

  'static/image/mall/shops/welcome': emptyState(['convenience-store', 'shopping-bags', 'potted-plant']),
  'static/image/mall/shop-posts/service': hillside(
    520,
    216,
    golden([170, 150, 320, 130], [440, 160, 260, 110]),
    [
      ['speech-balloon', 130, 84],
      ['woman-tipping-hand', 260, 150],
      ['telephone', 396, 84],
    ],
  ),

  // Payout methods, and a payout request that was sent.
  'static/image/cash/icon-auto': badge('lightning-fill', white, orange, 48),
  'static/image/cash/icon-wechat': badge('chat-circle-dots-fill', white, green, 48),
  'static/image/cash/icon-alipay': badge('coins-fill', white, alipay, 48),
  'static/image/cash/icon-bank': badge('credit-card-fill', white, red, 48),
  'static/image/cash/icon-balance': badge('storefront-fill', white, '#6040C0', 48),
  'static/image/mall/cash/sent': emptyState(['yen-banknote', 'done', 'coin']),

  ...Object.fromEntries(
    Object.entries(earning).map(([name, [thing, tint]]) => [
      `pages/share/image/${name}`,
      tile(thing, tint, 88),
    ]),
  ),
  'pages/share/image/success': emptyState(['done', 'wrapped-gift', 'shopping-bags']),
  'pages/share/image/disabled': emptyState(['ended', 'shopping-bags', 'potted-plant']),
  'pages/share/image/img-share-info': emptyState(['waiting', 'clipboard', 'potted-plant']),
  'pages/share/image/warning': emptyState(['failed', 'clipboard', 'potted-plant']),
  'pages/share/image/level-success': emptyState(['trophy', 'done', 'party-popper']),
  'pages/share/image/level-bg': hillside(686, 292, golden([570, 208, 330, 150], [700, 224, 270, 130]), [
    ['wrapped-gift', 444, 84],
    ['trophy', 546, 138],
    ['coin', 626, 62],
  ]),
  'static/image/mall/share/level-up': emptyState(['1st-place-medal', 'done', 'party-popper']),
  'static/image/mall/share/level-missed': emptyState(['hourglass-not-done', 'failed', 'seedling']),
  'static/image/mall/share/removed': emptyState(['ended', 'clipboard', 'potted-plant']),
  'static/image/mall/share/scene': sunny([
    ['wrapped-gift', 460, 78],
    ['yen-bag', 560, 134],
    ['coin', 632, 66],
  ]),
  'static/image/mall/agents/bonus': emptyState(['handshake', 'coin', 'potted-plant']),
  'static/image/mall/agents/region': emptyState(['world-map', 'round-pushpin', 'houses']),
  'static/image/mall/agents/stock': emptyState(['chart-increasing', 'coin', 'potted-plant']),
  'static/image/mall/community/accepted': emptyState(['basket', 'done', 'houses']),

  'static/image/mall/bargain/scene': hillside(750, 250, golden([500, 128, 400, 130], [720, 158, 300, 110]), [
    ['label', 540, 104],
    ['scissors@#5B8DEF', 656, 124],
  ]),
  'static/image/mall/points/scene': hillside(750, 240, golden([520, 148, 380, 120], [730, 172, 300, 110]), [
    ['coin', 482, 72],
    ['wrapped-gift', 572, 132],
    ['coin', 668, 80],
  ]),
  'static/image/mall/lottery/pond': cutout('ferris-wheel', 96),
  'static/image/mall/lottery/scratch': cutout('admission-tickets', 96),
  'static/image/mall/lottery/coin': cutout('coin', 200),
  'static/image/mall/games/head': hillside(270, 180, edge(135, 148, 10_000), [
    ['wrapped-gift', 140, 150],
    ['party-popper', 232, 76],
    ['coin', 40, 64],
  ]),
  'static/image/mall/fission/head': hillside(270, 180, edge(135, 148, 10_800), [
    ['red-envelope', 126, 166],
    ['wrapped-gift', 224, 84],
    ['coin', 42, 64],
    ['coin', 86, 44],
  ]),
  ...Object.fromEntries(
    Object.entries(rewards).map(([kind, thing]) => [`static/image/mall/fission/${kind}`, cutout(thing, 160)]),
  ),
  ...Object.fromEntries(
    Object.entries(codeRewards).map(([kind, thing]) => [`plugins/exchange/image/${kind}`, cutout(thing, 72)]),
  ),
  'plugins/exchange/image/error': emptyState(['admission-tickets', 'magnifying-glass-tilted-left']),
  'plugins/pt/image/group-avatar-BG': behindGroup([]),
  'plugins/pt/image/group-home': behindGroup([
    ['house-with-garden', 58, 88],
    ['deciduous-tree', 600, 76],
    ['evergreen-tree', 650, 58],
  ]),
  'plugins/pt/image/pt-success': stamp('拼团成功', '#0E7A43'),
  'plugins/pt/image/pt-fail': stamp('拼团失败', '#5F6573'),
};
