import { cutout, type Drawing } from './compose';
import { entrance } from './mallHome';

/** Of what comes several times. */
export const periodPictures: Record<string, Drawing> = {
  'images/mall/home/to-periods': cutout('bouquet', 56),
  'images/mall/weekly/banner': entrance(
    [686, 240, 190],
    'violet',
    ['一次付款，按期到家', '到日子就送来'],
    [
      ['potted-plant', 452, 72],
      ['bouquet', 540, 118],
      ['delivery-truck', 634, 74],
    ],
  ),
};
