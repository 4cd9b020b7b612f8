import { cutout, type Drawing } from './compose';
import { entrance } from './mallHome';

/** Of any so many things for one price. */
export const pickPictures: Record<string, Drawing> = {
  'images/mall/home/to-pick': cutout('shopping-bags', 56),
  'images/mall/pick/winter': entrance(
    [686, 288, 216],
    'orange',
    ['冬日小物任选', '挑三件，一个价带走'],
    [
      ['socks', 424, 92],
      ['gloves', 530, 118],
      ['cookie', 628, 76],
    ],
  ),
  'images/mall/pick/home': entrance(
    [686, 288, 216],
    'green',
    ['家里添点新', '挑三件，一个价带走'],
    [
      ['potted-plant', 430, 104],
      ['bento-box', 534, 120],
      ['umbrella', 630, 84],
    ],
  ),
};
