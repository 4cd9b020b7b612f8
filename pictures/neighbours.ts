import { cutout, type Drawing } from './compose';

/** What neighbours buy together. */
export const neighbourPictures: Record<string, Drawing> = {
  'images/mall/home/to-community': cutout('house-with-garden', 56),
};
