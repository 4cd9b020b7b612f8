/** The sort order of a list of goods. */
export interface Sorting {
  /** 1 the shop's ranking, 2 newest first, 3 by price, 4 by sales. */
  sort: 1 | 2 | 3 | 4;
  /** 1 ascending, 0 descending; -1 if the order has only one direction. */
  sort_type: 1 | 0 | -1;
}
