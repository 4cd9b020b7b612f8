import { cutout, tile, tints, type Drawing } from './compose';

/** What leads to the red packets that neighbours open together, and what stands on a shared one. */
export const packetPictures: Record<string, Drawing> = {
  'images/mall/home/to-packet': cutout('red-envelope', 56),
  'images/mall/packet': tile('red-envelope', tints.orange),
};
