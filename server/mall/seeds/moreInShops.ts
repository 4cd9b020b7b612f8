import { floristMore } from './floristMore';
import { orchardMore } from './orchardMore';
import { pantryMore } from './pantryMore';

/**
 * Goods that three merchants have added to their shops later: a record for each shop, with the goods of each category.
 * `shopGoods.ts` adds them in reverse, so the first goods of the first shop are the newest.
 */
export const moreInShops = [orchardMore, pantryMore, floristMore];
