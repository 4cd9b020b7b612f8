import type { SaleEntry } from '../sale';

/** Paid by one, received by others. */
export const gift: SaleEntry = {
  tag: '社交送礼',
  video: () => ({ is_share: 1 }),
  orders: { isFinal: true },
};

/** The colours that its pages can wear, by the number that the mall knows them by. */
export const giftThemes: Record<number, string> = {
  ...{ 1: 'streamer-gold-gift', 2: 'romantic-powder-gift', 3: 'taste-red-gift' },
  ...{ 4: 'elegant-purple-gift', 5: 'fresh-green-gift', 6: 'business-blue-gift' },
};
