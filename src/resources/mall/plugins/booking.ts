import type { SaleEntry } from '../sale';

/** Services that are booked, and used at a store. The sale's calls and pages are named "book". */
export const booking: SaleEntry = {
  tag: '预约',
  isSaidByList: true,
  // As a favourite: the goods still exist after the sale.
  canKeep: true,
  calls: {
    preview: 'book.order_preview',
    submit: 'book.order_submit',
    poster: 'poster.goods',
    poster_config: 'book.poster_config',
    poster_generate: 'book.poster_generate',
  },
  orders: { answers: 'order' },
};
