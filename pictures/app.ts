/*
 * Composes the app's pictures as SVG markup and gathers them in one record, keyed by path, where a
 * drawing is a size plus a `body` of SVG elements. The record is built while the module loads, so
 * the constants it uses, `card` and `cardArt` among them, must stand above it. The helpers after
 * it are function declarations, which are hoisted; as arrow constants there they would throw when
 * the record calls them. Helpers join drawings by concatenating bodies, and since SVG paints in
 * document order, what comes later in a body covers what comes earlier. Nothing here writes a file
 * or keeps state.
 */
import { outline } from '../server/mall/posters/outline';
import {
  badge,
  channels,
  pageTop,
  colours,
  cutout,
  emptyState,
  icon,
  invitation,
  golden,
  hillside,
  land,
  marker,
  scene,
  stillLife,
  tile,
  tints,
  type Drawing,
  type Thing,
} from './compose';
import { logo } from './logo';

/**
 * These are strings that go straight into SVG attributes. `orange` and `green` here are other
 * entries than `tints.orange` and `tints.green`, which are read from a separate object, so
 * changing one doesn't change the other.
 */
const { action, faint, green, ink, ink2, ink3, mark, orange, pale, red, tint, white } = colours;

/**
 * Takes the same glyph and the same faint colour as the portrait on the sample card `idcard-1`, so
 * change both together if they are to match.
 */
const noFace = badge('user-fill', faint, tint, 160);
/**
 * One drawing stands under two paths, `static/image/localtion` and `static/image/icon/local`, so a
 * change here shows in both. The similar `static/image/housemap` is made on its own, with another
 * colour and size.
 */
const pin = icon('map-pin-fill', action);
/**
 * Shared by `public/right` and `my/right`. The white arrow of the same shape is a separate entry,
 * as the colour is fixed when the icon is made.
 */
const arrow = icon('caret-right-bold', ink3, 48);

/**
 * The outline is 2 wide, so the circle reaches 42 + 1 = 43 from the middle and stays inside the
 * box of 88. Its length is about 264, and a dash with its gap takes 6 + 5 = 11, which fits 24
 * times almost exactly: with another radius or dash pattern, an odd piece could show where the
 * circle closes. The plus runs from 30 to 58 both ways, so its middle is 44, too.
 */
const addMember: Drawing = {
  width: 88,
  height: 88,
  body: `<circle cx="44" cy="44" r="42" fill="none" stroke="${ink3}" stroke-width="2" stroke-dasharray="6 5"/>
    <path d="M44 30v28M30 44h28" stroke="${ink2}" stroke-width="3" stroke-linecap="round"/>`,
};

/**
 * The hill's middle is half the width, and its half width of 520 is far more than 343, so it runs
 * out of the picture on both sides instead of ending in it. With its top at 232 and a half height
 * of 130, its edge has sunk only to about 264 at the sides, which leaves ground along the whole
 * bottom.
 */
const winterThings = hillside(
  686,
  343,
  [{ x: 343, top: 232, rx: 520, ry: 130, colour: '#C3D4FF' }],
  [
    ['hiking-boot', 176, 212],
    ['socks', 396, 132],
    ['gloves', 558, 128],
  ],
);
/**
 * `body` must follow the spread, or the old body would replace this one. The blue rectangle must
 * be first in it, or it would cover the hill and the things. Its size repeats that of
 * `winterThings`, so change both together.
 */
const winterWalk: Drawing = {
  ...winterThings,
  body: `<rect width="686" height="343" fill="${tints.blue}"/>${winterThings.body}`,
};

/** A banner of the storefront, used by the app and by the local server. */
const yearEnd = invitation(
  '邻里年货节',
  '楼下自提，当天送到',
  [
    ['full-basket', 392, 140],
    ['wrapped-gift', 500, 100],
    ['teddy-bear', 588, 126],
  ],
  300, // the banner's height
);

/**
 * The bar is 6 high with corners of 3, so its ends are half circles. It leaves 2 free above and 3
 * below, and fills the whole width.
 */
const tabUnderline: Drawing = {
  width: 31,
  height: 11,
  body: `<rect y="2" width="31" height="6" rx="3" fill="${mark}"/>`,
};

/**
 * A bar with a bump in the middle of its upper edge. The bump runs from 272 to 478, which is 103
 * to each side of 375, and rises from 30 to 2; the line of width 2 then reaches up to 1, still
 * inside the picture. The path goes on to -2, 752 and 132 so that its side and bottom lines fall
 * outside, and only the upper one shows.
 */
const tabBar: Drawing = {
  width: 750,
  height: 130,
  body: `<path d="M-2 30H272C318 30 318 2 375 2S432 30 478 30H752V132H-2Z" fill="${white}" stroke="${colours.line}" stroke-width="2"/>`,
};

/** A sample card for the certification pages, with grey bars for the text. A bar of width 0 leaves its line free. */
const card = (fill: string, bars: number[], art: string): Drawing => ({
  width: 320,
  height: 204,
  body: `<rect width="320" height="204" rx="20" fill="${fill}"/>${art}
    ${bars.map((width, i) => `<rect x="32" y="${44 + i * 32}" width="${width}" height="12" rx="6" fill="${faint}"/>`).join('')}`,
});
/**
 * Places an icon by wrapping its body in a nested `svg` with an offset. `card` paints this before
 * the bars, so the bars would cover it where they meet, and the positions must keep them apart. On
 * `idcard-1` the longest bar ends at 32 + 150 = 182 and the icon starts at 204. On `idcard-2` the
 * icon ends at 28 + 64 = 92, where the first two bars are left empty, and the third starts at 44 +
 * 2 * 32 = 108.
 */
const cardArt = (name: string, colour: string, size: number, x: number, y: number) =>
  `<svg x="${x}" y="${y}">${icon(name, colour, size).body}</svg>`;

/**
 * Things in the picture above an order, by the order's state: the main thing, one beside it, and one behind them. By
 * default there is a house behind them. Each thing has a name, the `x` of its middle, and a size.
 */
const orderThings: Record<string, [Thing, Thing, Thing?]> = {
  'at-shop': [
    ['package', 600, 96],
    ['deciduous-tree', 694, 88],
    ['convenience-store', 466, 116],
  ],
  'on-way': [
    ['delivery-truck', 640, 144],
    ['package', 530, 52],
  ],
  done: [
    ['done', 590, 76],
    ['deciduous-tree', 682, 92],
  ],
  ended: [
    ['evergreen-tree', 590, 80],
    ['deciduous-tree', 682, 92],
    ['convenience-store', 466, 116],
  ],
};

/** The app's pictures by their paths. Those below `images/` belong to the local servers. */
export const appPictures: Record<string, Drawing> = {
  'static/checked': icon('check-circle-fill', action, 48),
  'static/unchecked': icon('circle', ink3, 48),
  'static/close': icon('x-bold', ink2, 48),
  'static/login-btn': {
    width: 600,
    height: 88,
    body: `<rect width="600" height="88" rx="44" fill="${action}"/>`,
  },
  'static/wx': badge('chat-circle-dots-fill', white, green),
  'static/image/icon/zfb': badge('coins-fill', white, colours.alipay),
  'static/image/down': icon('caret-down-bold', ink3, 48),
  'static/image/localtion': pin,
  'static/image/bg/tabbar-bg': tabBar,
  'static/image/icon/arrow-right-white': icon('caret-right-bold', white, 48),
  'static/image/icon/be-close': icon('moon-stars-fill', orange),
  'static/image/icon/err': icon('warning-circle-fill', red, 48),
  'static/image/icon/icon-checkbox-checked': icon('check-bold', white, 48),
  'static/image/icon/icon-uncheck': icon('circle', ink3, 48),
  'static/image/icon/icon-notice': cutout('megaphone'),
  'static/image/icon/local': pin,
  'static/image/icon/voice': icon('microphone-fill', action),
  'static/image/map/checked': icon('check-circle-fill', action, 48),
  'static/image/map/map': marker(62, 98),
  'static/image/map/search': icon('magnifying-glass', ink3),
  'static/image/recycle/map-img': marker(100, 100),
  'static/image/public/blue-nav-icon': icon('navigation-arrow-fill', action),
  'static/image/public/local-icon': icon('map-pin', ink3, 48),
  'static/image/public/oclock': icon('clock', ink3, 48),
  'static/image/public/right': arrow,
  'static/image/public/tab-bottom-icon': tabUnderline,
  'static/image/tabBar/home': icon('house', ink3),
  'static/image/tabBar/select-home': icon('house-fill', mark),
  'static/image/tabBar/my': icon('user', ink3),
  'static/image/tabBar/select-my': icon('user-fill', mark),
  'static/image/my/right': arrow,
  'static/image/my/my-big-head': noFace,
  'static/image/my/idcard-1': card(pale, [120, 150, 96, 150], cardArt('user-fill', faint, 96, 204, 54)),
  'static/image/my/idcard-2': card(
    pale,
    [0, 0, 160, 220],
    cardArt('shield-star-fill', '#E58A84', 64, 32, 28),
  ),
  'static/image/my/home-idcard': card(
    '#FFE6E3',
    [110, 150, 130, 150],
    cardArt('house-line-fill', '#E58A84', 96, 204, 54),
  ),

  'pages/drop-point/image/nav-icon': badge('navigation-arrow-fill', action, tint),
  'pages/my/image/add': addMember,
  'pages/notice/image/notice': tile('megaphone', tints.orange, 88),
  'pages/notice/image/renzheng': tile('identification-card', pale, 88),
  'pages/notice/image/manyi': tile('smart-bin', tints.pink, 88),
  'pages/notice/image/recycle': tile('delivery-truck', tints.green, 88),
  'pages/notice/image/binding': scene({
    width: 686,
    height: 300,
    ground: 92,
    sky: 'day',
    far: [['houses', 320, 190]],
    near: [
      ['deciduous-tree', 92, 152],
      ['waving-hand', 508, 108],
      ['evergreen-tree', 624, 112],
    ],
  }),
  'pages/recycle-bin/image/today-price': icon('chart-bar-duotone', action),
  'pages/recycle-bin/image/business-time': icon('clock-duotone', orange),
  'pages/recycle-bin/image/recycle-type': icon('recycle-duotone', green),
  'pages/recycle-bin/image/site-img': tile('convenience-store', pale, 160),
  'pages/recycled-goods/image/site-img-two': tile('convenience-store', pale, 160),

  'pages/user-recycling-func/image/wait-order': icon('hourglass-medium', ink),
  'pages/user-recycling-func/image/ordering': icon('truck', ink),
  'pages/user-recycling-func/image/suc-order': icon('check-circle', ink),
  'pages/user-recycling-func/image/cancel-order': icon('x-circle', ink),
  'pages/user-recycling-func/image/regular-order': icon('calendar-check', ink),

  'pages/recycler-about/image/fund': badge('leaf-fill', white, green),
  'pages/recycler-about/image/recharge': badge('wallet-fill', white, orange),

  'pages/user-recycling-func/image/withdrawals': cutout('yen-bag'),

  'static/image/housemap': icon('map-pin-fill', mark, 48),
  'static/image/houseimg': tile('houses', pale, 160),
  'static/image/addhouse': tile('houses', tints.green, 160),
  'pages/household/image/house': tile('house-with-garden', tints.orange, 160),
  'pages/integral/image/present': cutout('wrapped-gift', 120),
  'pages/owner/image/1st': cutout('1st-place-medal', 80),
  'pages/owner/image/2nd': cutout('2nd-place-medal', 80),
  'pages/owner/image/3rd': cutout('3rd-place-medal', 80),
  'pages/owner/image/family': scene({
    width: 686,
    height: 320,
    ground: 80,
    sky: 'day',
    far: [['house-with-garden', 292, 200]],
    near: [
      ['deciduous-tree', 116, 120],
      ['dog', 432, 72],
      ['bicycle', 528, 78],
      ['evergreen-tree', 628, 100],
    ],
  }),
  'pages/owner/image/ranking': neighbourhood(470),

  'static/image/none/none-record': emptyState(['clipboard', 'seedling', 'deciduous-tree']),
  'static/image/none/none-1': emptyState(['package', 'seedling', 'deciduous-tree']),
  'static/image/none/none-address': emptyState(['houses', 'round-pushpin', 'deciduous-tree']),
  'static/image/none/none-cart': emptyState(['shopping-cart', 'package'], 308, 172),
  'static/image/none/none-msg': emptyState(['open-mailbox-with-raised-flag', 'seedling', 'deciduous-tree']),
  'static/image/none/none-search': emptyState(['magnifying-glass-tilted-left', 'seedling', 'deciduous-tree']),
  'static/image/none/pay-success': emptyState(['done', 'seedling', 'coin']),
  'static/image/none/pay-fail': emptyState(['failed', 'seedling', 'coin']),
  'pages/order/image/icon-comment': emptyState(['speech-balloon', 'potted-plant', 'glowing-star']),
  'static/icon/image/integral': tile('coin', tints.orange, 88),
  'static/icon/image/coupon': tile('ticket', tints.pink, 88),
  'static/icon/image/hongbao': tile('red-envelope', tints.pink, 88),
  'static/image/none/success': emptyState(['done', 'seedling', 'party-popper']),
  'static/image/public/no-goods': emptyState(['shopping-bags', 'seedling'], 240, 240),
  'static/image/public/order-empty': emptyState(['clipboard', 'seedling'], 240, 240),

  'static/image/index/integral': cutout('coin'),
  'static/image/index/login-tips': scene({
    width: 520,
    height: 216,
    ground: 56,
    far: [['houses', 136, 130]],
    near: [
      ['waving-hand', 284, 84],
      ['evergreen-tree', 410, 80],
    ],
  }),
  'static/image/index/authen': scene({
    width: 520,
    height: 216,
    ground: 56,
    far: [['houses', 136, 130]],
    near: [
      ['identification-card', 284, 100],
      ['evergreen-tree', 410, 80],
    ],
  }),
  'static/image/login/scene': scene({
    width: 750,
    height: 560,
    ground: 110,
    sky: 'day',
    far: [
      ['office-building', 206, 167],
      ['houses', 364, 160],
    ],
    near: [
      ['deciduous-tree', 90, 112],
      ['evergreen-tree', 498, 80],
      ['delivery-truck', 620, 151],
    ],
  }),

  'static/image/recycle/wait-recycle': status(['hourglass-not-done', 640, 84]),
  'static/image/recycle/recycling': status(['delivery-truck', 620, 144]),
  'static/image/recycle/suc-recycle': status(['package', 630, 90]),
  'static/image/recycle/regular-icon': status(['spiral-calendar', 630, 94]),
  ...Object.fromEntries(
    Object.entries(orderThings).flatMap(([name, things]) => [
      [`static/image/order/${name}`, status(...things)],
      [`static/image/mall/order/${name}`, goldenStatus(things)],
    ]),
  ),
  'static/image/order/way': scene({
    width: 686,
    height: 212,
    ground: 66,
    sky: 'cloudy',
    far: [['bare-house', 596, 118]],
    near: [
      ['convenience-store', 106, 118],
      ['deciduous-tree', 230, 72],
      ['delivery-truck', 408, 128],
      ['evergreen-tree', 512, 62],
    ],
  }),
  'static/image/order/point-green': badge('truck-fill', white, green, 44),
  'static/image/order/point-gray': {
    width: 16,
    height: 16,
    body: '<circle cx="8" cy="8" r="8" fill="#C4CAD6"/>',
  },
  'pages/order/image/my': marker(100, 100, 'house-fill'),
  'pages/order/image/shop': marker(100, 100, 'storefront-fill', green),

  'static/image/banners/places': invitation(
    '出门走走',
    '公园、书店和老街，都在附近',
    [
      ['evergreen-tree', 420, 100],
      ['ferris-wheel', 520, 130],
      ['deciduous-tree', 625, 100],
    ],
    250,
  ),
  'static/image/places/park': scene({
    width: 560,
    height: 350,
    ground: 96,
    sky: 'day',
    far: [['ferris-wheel', 330, 170]],
    near: [
      ['evergreen-tree', 90, 120],
      ['fountain', 215, 96],
      ['deciduous-tree', 480, 120],
    ],
  }),
  'static/image/banners/shop-1': yearEnd,
  'static/image/goods/alarm': stillLife(['alarm-clock', 'cookie'], ['#FBF1E4', '#F1DFC8', '#D9BE9B']),
  'static/image/goods/wicker': stillLife(
    ['full-basket', 'red-apple', 'tangerine'],
    ['#FFF2DF', '#FFE2BC', '#EEC48C'],
  ),

  'images/1460060802915631104': logo,
  'images/mall/home/to-reduce': cutout('yen-bag', 56),
  'images/mall/topics/boots-2': winterWalk,
  'images/mall/goods/gift-card-tea': giftCard('#8A5233', tints.orange, ['bubble-tea', 'cookie']),
  'images/banners/shop-1': yearEnd,

  'images/items/plain/bin-kitchen': cutout('bin-kitchen'),
  'images/items/plain/bin-harmful': cutout('bin-harmful'),
  'images/items/plain/bin-other': cutout('bin-other'),
  'images/activities/compost': outdoors(750, 480, [
    ['leafy-green', 211, 132],
    ['bin-kitchen', 322, 168],
    ['potted-plant', 434, 192],
    ['seedling', 551, 108],
  ]),
  'images/posts/peel': outdoors(600, 400, [
    ['banana', 150, 104],
    ['leafy-green', 274, 116],
    ['bin-kitchen', 424, 156],
  ]),
  'images/articles/1': outdoors(
    600,
    400,
    [
      ['bin-recyclable', 270, 84],
      ['bin-kitchen', 356, 84],
      ['bin-harmful', 442, 84],
      ['bin-other', 528, 84],
    ],
    ['bare-houses', 130, 170],
  ),
  'images/articles/4': outdoors(
    600,
    400,
    [
      ['banana', 110, 90],
      ['seedling', 220, 80],
      ['bin-kitchen', 320, 90],
    ],
    ['bare-houses', 440, 180],
  ),

  // Lists crop these to the middle 467 of their width.
  'images/places/food': outdoors(
    560,
    350,
    [
      ['tomato', 312, 60],
      ['leafy-green', 378, 76],
      ['fish', 454, 76],
    ],
    ['convenience-store', 190, 170],
  ),
  'images/places/school': outdoors(
    560,
    350,
    [
      ['paintbrush', 384, 80],
      ['musical-notes', 456, 70],
      ['evergreen-tree', 96, 100],
    ],
    ['school', 230, 190],
  ),
  // Lists crop these to the square in the middle.
  'images/mall/stores/garden-1': outdoors(
    750,
    350,
    [
      ['deciduous-tree', 112, 130],
      ['shopping-cart', 500, 84],
      ['evergreen-tree', 640, 120],
    ],
    ['convenience-store', 375, 190],
  ),
  'images/mall/stores/corner-1': outdoors(
    750,
    350,
    [
      ['evergreen-tree', 120, 120],
      ['bicycle', 494, 96],
      ['deciduous-tree', 660, 130],
    ],
    ['house-with-garden', 350, 190],
  ),
  'images/mall/stores/grain-1': outdoors(
    750,
    350,
    [
      ['evergreen-tree', 110, 120],
      ['rice-sack', 246, 80],
      ['rice-sack', 498, 90],
      ['deciduous-tree', 660, 130],
    ],
    ['department-store', 375, 190],
  ),
  'images/mall/stores/flowers-1': outdoors(
    750,
    350,
    [
      ['sunflower', 130, 100],
      ['tulip', 240, 76],
      ['potted-plant', 506, 90],
      ['hibiscus', 620, 70],
    ],
    ['bare-houses', 375, 190],
  ),
  'images/mall/stores/south-1': outdoors(
    750,
    350,
    [
      ['evergreen-tree', 110, 120],
      ['package', 504, 76],
      ['delivery-truck', 650, 140],
    ],
    ['office-building', 360, 190],
  ),
  'images/mall/stores/orchard-1': outdoors(
    750,
    350,
    [
      ['evergreen-tree', 120, 120],
      ['tangerine-crate', 490, 96],
      ['deciduous-tree', 660, 130],
    ],
    ['house', 330, 190],
  ),

  // Backgrounds of the slides that sum up a user's purchases.
  'images/mall/foot/open_bg': tallSky('#A8283A', '#FF8A5C'),
  'images/mall/foot/day_bg': tallSky('#2459DB', '#9CC3FF', ['#1FB873', '#3ECB8A']),
  'images/mall/foot/total_bg': tallSky('#0A5F7D', '#94DDE8'),
  'images/mall/foot/buy_bg': tallSky('#5A3BB8', '#C3A8FA', ['#FFB3C7', '#FFC4D3']),
  'images/mall/foot/high_bg': tallSky('#A62D55', '#FF9FB0'),
  'images/mall/foot/coupon_bg': tallSky('#0B6B45', '#7ADBA8'),
};

/** The background at the top of a page, with houses on green hills. */
function neighbourhood(height: number): Drawing {
  // Only the body is kept. The sky is `none`, as the top of the page is to show through behind the
  // houses. The ground stays at 150 and the things keep their sizes whatever the height is.
  const { body } = scene({
    width: 750,
    height,
    ground: 150,
    sky: 'none',
    far: [['office-building', 600, 130]],
    near: [
      ['deciduous-tree', 80, 90],
      ['houses', 188, 96],
      ['evergreen-tree', 700, 76],
    ],
  });
  // The page's background goes first, so that the houses are painted over it. The width must be
  // the 750 that the scene above was laid out for.
  return { width: 750, height, body: pageTop(height).body + body };
}

/** The lower part of an order's status banner, with a transparent sky. */
function status(thing: Thing, beside?: Thing, behind: Thing = ['houses', 460, 110]) {
  // `behind` falls back to the houses when it is left out, so `status(...things)` gives them to
  // `on-way` and `done`, which have two things, while `at-shop` and `ended` bring a shop. The
  // recycling states pass a single thing; `beside` is then left out of the list, so that `near`
  // holds no undefined entry.
  return scene({
    width: 750,
    height: 218,
    ground: 100,
    sky: 'none',
    far: [behind],
    near: beside ? [thing, beside] : [thing],
  });
}

/** The status banner of the mall's orders: golden hills, with space for text on the left. */
function goldenStatus([thing, beside, behind = ['house-with-garden', 444, 104]]: [Thing, Thing, Thing?]) {
  // Each hill is an ellipse: the `x` of its middle, its top, and half its width and height.
  const hills = golden([450, 122, 330, 190], [770, 106, 400, 170]);
  // The first hill spans 450 - 330 = 120 to 780 and the second starts at 370, so the leftmost 120
  // stay free of hills. For `on-way` the things stand at 444 (the default house), 640 and 530.
  // Unlike `status`, this needs `beside`: it goes into the list unchecked.
  return hillside(750, 212, hills, [behind, thing, beside]);
}

/** Things in front of a house, under a sunny sky. */
function outdoors(width: number, height: number, near: Thing[], house?: Thing) {
  // The ground grows with the picture: a height of 400 gives 108, and 350 gives 94.5. Without a
  // house, `far` is undefined rather than a list with an undefined entry, as for the compost
  // picture.
  return scene({ width, height, ground: height * 0.27, sky: 'day', far: house && [house], near });
}

/** A background for a whole screen: dark at the top, behind white text, and bright above the hills. */
function tallSky(dark: string, bright: string, [far, near] = ['#FFC368', '#FFB54D']): Drawing {
  // The hills and the pale circles are placed from the bottom by `height`, but the gradient below
  // has fixed ends at 750 and 1475. Another height needs new ends, too.
  const [width, height] = [750, 1800];
  // Splits both colours into numbers that can be mixed: `#A8283A` becomes 168, 40, 58. `map` also
  // hands `channels` an index and the array, so a second parameter added to that function would
  // receive the index.
  const [from, to] = [dark, bright].map(channels);
  // SVG mixes evenly between two neighbouring stops, so a curved transition has to be made of
  // several short, straight ones.
  const stops = Array.from({ length: 11 }, (_, index) => {
    // Runs from 0 to 1 with both ends included, so the first stop is exactly the dark colour and
    // the last exactly the bright one.
    const part = index / 10;
    // The exponent keeps the upper part dark for longer.
    const mixed = from!.map((channel, i) => Math.round(channel + (to![i]! - channel) * part ** 1.4));
    // An array in a template literal is joined by commas, which is just what `rgb()` takes.
    // Halfway from `#A8283A` to `#FF8A5C`, 0.5 ** 1.4 is about 0.38, so red is 168 + 87 * 0.38,
    // and the stop reads `rgb(201,77,71)`; an even mix would have a red of about 212.
    return `<stop offset="${part}" stop-color="rgb(${mixed})"/>`;
  });
  // The far hill peaks at 1470, about where the gradient reaches its bright end, and the near one
  // at 1510. The near one spans -470 to 810 and so covers the whole lower edge. Callers give both
  // colours or neither, since the default stands for the pair.
  const hills = [
    { x: 560, top: height - 330, rx: 560, ry: 330, colour: far! },
    { x: 170, top: height - 290, rx: 640, ry: 330, colour: near! },
  ];
  // `userSpaceOnUse` makes the gradient's ends count in the picture's own units, and `x2="0"`
  // makes it vertical. Above 750 the sky stays dark, and below 1475 it stays bright. The two
  // circles share a middle, so their white adds up to a brighter core, and the hills come last to
  // hide their lower part. The id `sky` is the same in each picture made here, so two of them in
  // one SVG document would clash.
  return {
    width,
    height,
    allColours: true, // with only 256 colours, the gradient would show stripes
    body: `<linearGradient id="sky" gradientUnits="userSpaceOnUse" x2="0" y1="750" y2="1475">${stops.join('')}</linearGradient>
      <rect width="${width}" height="${height}" fill="url(#sky)"/>
      <circle cx="610" cy="${height - 470}" r="330" fill="#FFF" opacity=".1"/>
      <circle cx="610" cy="${height - 470}" r="210" fill="#FFF" opacity=".12"/>
      ${land(hills)}`,
  };
}

/**
 * A square picture of a tilted gift card with two things on it: `main` is drawn large, at 172, and
 * `other` small, at 92. `colour` fills the card and `ground` the square behind it.
 */
function giftCard(colour: string, ground: string, [main, other]: [string, string]): Drawing {
  // Moves a drawing by wrapping its body in a shifted group; its width and height are dropped, so
  // the caller picks a place to suit the size. A square of 172 at 264, 196 ends at 436, 368,
  // exactly the card's lower right corner before the tilt.
  const at = (x: number, y: number, { body }: Drawing) => `<g transform="translate(${x} ${y})">${body}</g>`;
  // The tilt turns around 240, 240, the middle of both the square and the card (44 + 196 and 112 +
  // 128), so the card stays centred. Its shadow is the same shape 12 lower and must come first.
  // The clip cuts off the circles, the larger of which would reach 356 + 150 = 506, beyond the
  // card's edge at 436. The title and the things lie outside the clipped group but inside the
  // tilted one. `other` follows `main` and so covers it where they overlap, between 264 and 276.
  return {
    width: 480,
    height: 480,
    body: `<rect width="480" height="480" fill="${ground}"/>
      <g transform="rotate(-5 240 240)">
        <rect x="44" y="124" width="392" height="256" rx="28" fill="#1F3460" fill-opacity=".12"/>
        <clipPath id="card"><rect x="44" y="112" width="392" height="256" rx="28"/></clipPath>
        <g clip-path="url(#card)">
          <rect x="44" y="112" width="392" height="256" fill="${colour}"/>
          <circle cx="356" cy="300" r="150" fill="#FFF" fill-opacity=".16"/>
          <circle cx="356" cy="300" r="104" fill="#FFF" fill-opacity=".18"/>
        </g>
        <g transform="translate(76 186)" fill="#FFF">${outline('礼品卡', 44, 700).body}</g>
        <rect x="78" y="206" width="60" height="6" rx="3" fill="#FFF" fill-opacity=".7"/>
        ${at(264, 196, cutout(main, 172))}${at(184, 270, cutout(other, 92))}
      </g>`,
  };
}
