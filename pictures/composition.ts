import { cutout, type Drawing } from './compose';
import { entrance } from './mallHome';

/** Of goods that are cheaper together. */
export const compositionPictures: Record<string, Drawing> = {
  'images/mall/home/to-bundle': cutout('package', 56),
  'images/mall/composition/banner': entrance(
    [686, 288, 216],
    'violet',
    ['配好的，一起买', '每件都有套餐价'],
    [
      ['scarf', 424, 100],
      ['gloves', 530, 108],
      ['socks', 628, 96],
    ],
  ),
};
