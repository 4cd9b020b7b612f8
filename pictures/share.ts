/*
 * Builds the drawings for the sharing and distribution pages, keyed by image path without an
 * extension. Square tiles come from a table of thing and tint, empty states from a state and two
 * things, and the wide scenes from a helper that sets things on sunlit hills. The whole record is
 * computed once, when the module loads.
 */
import {
  colours,
  cutout,
  emptyState,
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

/** Things in the sun, at the right of what stands there in words. */
function sunny(height: number, ground: number, things: Thing[], sky = ''): Drawing {
  // So large an ellipse is flat across the width of 686: from its crest at 343 to either edge it
  // falls by about 343² / 200000, or 0.6. It only gives standing a level to work with and isn't
  // among the hills handed to land.
  const level: Hill[] = [{ x: 343, top: ground, rx: 1e5, ry: 1e5, colour: 'none' }];
  // Each shadow scales with its thing: the yen-bag of size 134 on ground 224 gets an ellipse 134
  // wide, centred at 224 + 21.44 = 245.44.
  const shadows = things.map(
    ([, x, size]) =>
      `<ellipse cx="${x}" cy="${ground + size * 0.16}" rx="${size * 0.5}" ry="${size * 0.06}" fill="#8A4B00" opacity=".3"/>`,
  );
  const hills: Hill[] = [
    { x: 440, top: ground - 4, rx: 360, ry: 160, colour: '#FFC368' },
    { x: 690, top: ground - 14, rx: 330, ry: 150, colour: '#FFB04D' },
  ];
  // Later SVG elements cover earlier ones, so the order is back to front; shadows put before the
  // hills would be hidden by them.
  return { width: 686, height, body: `${sky}${land(hills)}${shadows.join('')}${standing(level, things)}` };
}

/** Two neighbours, one behind the other. */
const team: Drawing = {
  width: 88,
  height: 88,
  body: `<rect width="88" height="88" fill="${tints.violet}"/>
    <svg x="30" y="18" width="44" height="44">${cutout('old-woman', 44).body}</svg>
    <svg x="14" y="26" width="46" height="46">${cutout('woman-curly-hair', 46).body}</svg>`,
};

const tiles: Record<string, [thing: string, tint: string]> = {
  'images/mall/share/money': ['yen-bag', tints.orange],
  'images/mall/share/order': ['clipboard', tints.blue],
  'images/mall/share/cash': ['yen-banknote', tints.green],
  'images/mall/share/condition': ['bullseye', tints.pink],
  'pages/share/image/img-bonus-price': ['handshake', tints.pink],
  'pages/share/image/img-stock-price': ['chart-increasing', tints.blue],
  'pages/share/image/img-region-price': ['world-map', tints.orange],
  // What is to be done to earn at all.
  'pages/share/image/target-ship': ['receipt', tints.blue],
  'pages/share/image/target-money': ['yen-bag', tints.orange],
  'pages/share/image/target-goods': ['shopping-bags', tints.green],
};

/**
 * A path given twice keeps its later drawing without any error, so each path belongs in one place.
 */
export const sharePictures: Record<string, Drawing> = {
  'images/mall/menu/distribution': icon('hand-coins', colours.ink, 52),
  'images/mall/share/team': team,
  ...Object.fromEntries(Object.entries(tiles).map(([path, [thing, tint]]) => [path, tile(thing, tint, 88)])),
  'pages/share/image/success': emptyState(['done', 'wrapped-gift', 'shopping-bags']),
  'pages/share/image/disabled': emptyState(['ended', 'shopping-bags', 'potted-plant']),
  'static/image/mall/share/removed': emptyState(['ended', 'clipboard', 'potted-plant']),
  'images/mall/share/waiting': emptyState(['waiting', 'clipboard', 'potted-plant']),
  'images/mall/share/refused': emptyState(['failed', 'clipboard', 'potted-plant']),
  'images/mall/share/scene': sunny(276, 224, [
    ['wrapped-gift', 460, 78],
    ['yen-bag', 560, 134],
    ['coin', 632, 66],
  ]),
  'images/mall/share/banner': sunny(
    140,
    104,
    [
      ['loudspeaker', 462, 66],
      ['framed-picture', 560, 96],
    ],
    `<rect width="686" height="140" fill="#FFE6C0"/>`,
  ),
  'images/mall/share/status': invitation('和邻居分享好物', '邻居下单，您得佣金', [
    ['loudspeaker', 420, 92],
    ['yen-bag', 522, 124],
    ['wrapped-gift', 626, 96],
  ]),
};
