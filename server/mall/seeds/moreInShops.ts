import { floristMore } from './floristMore';
import { orchardMore } from './orchardMore';
import { pantryMore } from './pantryMore';

/** Goods that three merchants have added to their shops later: one list for each shop, by category, newest first. */
export const moreInShops = [orchardMore, pantryMore, floristMore];
