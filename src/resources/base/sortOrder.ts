/** How somebody has a list of goods ordered. */
export interface Sorting {
  /** 1 as the shop ranks them, 2 the newest first, 3 by price, 4 by what has been sold. */
  sort: 1 | 2 | 3 | 4;
  /** 1 rising, 0 falling; -1 where there is but one way. */
  sort_type: 1 | 0 | -1;
}
