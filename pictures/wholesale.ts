/*
 * Describes how goods bought in quantity are arranged and draws a small icon and a banner for
 * them. `quantityLooks` holds only names and places for other code to draw, while
 * `wholesalePictures` holds finished drawings by their paths.
 */
import { cutout, type Drawing, type Placed } from './compose';
import { entrance } from './mallHome';

/**
 * The name of the thing, then its colour after the `@`. The looks and the banner share these, so a
 * shirt has the same colour in both.
 */
const [green, blue, orange] = ['t-shirt@#7AC143', 't-shirt@#4F9BEA', 't-shirt@#FFA63D'];
/**
 * One thing alone in the middle, larger than any in the mixed looks.
 */
const large = (name: string): Placed[] => [[name, 0.5, 0.88, 0.66]];

/** What is bought in quantity, as the mall's other goods stand on their tables. */
export const quantityLooks: Record<string, Placed[]> = {
  tee: [
    [orange, 0.2, 0.8, 0.42],
    [blue, 0.8, 0.8, 0.42],
    [green, 0.5, 0.9, 0.56],
  ],
  'tee-three': [
    ['microphone', 0.84, 0.88, 0.24],
    [blue, 0.36, 0.88, 0.6],
  ],
  'tee-green': large(green),
  'tee-blue': large(blue),
  'tee-orange': large(orange),
  bib: [
    ['sports-medal', 0.82, 0.86, 0.24],
    ['running-shirt', 0.45, 0.88, 0.6],
  ],
  'bib-race': [
    ['running-shoe', 0.28, 0.88, 0.36],
    ['chequered-flag', 0.7, 0.86, 0.46],
  ],
  tote: [
    ['leafy-green', 0.82, 0.87, 0.26],
    ['handbag@#E9DDC4', 0.45, 0.88, 0.58],
  ],
  'tote-market': [
    ['tomato', 0.2, 0.88, 0.22],
    ['handbag@#3F7F5F', 0.52, 0.86, 0.5],
    ['carrot', 0.84, 0.9, 0.24],
  ],
  'tote-white': large('handbag@#E9DDC4'),
  'tote-green': large('handbag@#3F7F5F'),
  'tote-red': large('handbag@#C05A45'),
};

/**
 * Places in the banner are in pixels of its 686 width, not shares as in `quantityLooks`.
 */
export const wholesalePictures: Record<string, Drawing> = {
  'images/mall/home/to-wholesale': cutout('package', 56),
  'images/mall/wholesale/banner': entrance(
    [686, 240, 190],
    'orange',
    ['多买多便宜', '颜色尺码可以混着凑'],
    [
      [blue, 470, 96],
      [green, 556, 120],
      ['package', 636, 84],
    ],
  ),
};
