import { floristMore } from './floristMore';
import { orchardMore } from './orchardMore';
import { pantryMore } from './pantryMore';

/** Goods that merchants have added since their first ones; the newest first. */
export const moreInShops = [orchardMore, pantryMore, floristMore];
