import { colours, icon, land, standing, stillLife, type Drawing, type Hill } from './compose';

/** Behind a card that begins 128 below the picture's top; the first hill is hidden by it. */
const behindCard: Hill[] = [
  { x: 160, top: 124, rx: 120, ry: 40, colour: '#FFB04D' },
  { x: 560, top: 98, rx: 330, ry: 150, colour: '#FFC368' },
  { x: 740, top: 86, rx: 260, ry: 170, colour: '#FFB04D' },
];

/** What has to do with paying at a counter. */
export const payingPictures: Record<string, Drawing> = {
  'images/mall/menu/scan': icon('scan', colours.ink, 52),
  'images/mall/menu/pay-code': icon('barcode', colours.ink, 52),
  'images/mall/counter/paid': stillLife(['receipt', 'coin', 'shopping-bags'], 1),
  'static/image/mall/pay-code': {
    width: 750,
    height: 200,
    body: `${land(behindCard)}${standing(behindCard, [
      ['shopping-bags', 154, 108],
      ['receipt', 578, 100],
      ['coin', 662, 78],
    ])}`,
  },
};
