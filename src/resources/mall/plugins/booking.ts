import type { SaleEntry } from '../sale';

/** Services that are booked, and used at a store. The sale's calls and pages are named "book". */
export const booking: SaleEntry = {
  tag: '预约',
  // The list of services needs no tag on each of them.
  listHidesTag: true,
  // The goods still exist after the sale.
  canBeFavourite: true,
  calls: {
    preview: 'book.order_preview',
    submit: 'book.order_submit',
    poster: 'poster.goods',
    poster_config: 'book.poster_config',
    poster_generate: 'book.poster_generate',
  },
  // The form belongs to the whole order, not to its goods.
  orders: { shownForms: 'order' },
};
