import type { SaleEntry } from '../sale';

/** What is booked, and had at a store. Its calls and pages are named "book". */
export const booking: SaleEntry = {
  tag: '预约',
  isSaidByList: true,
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
