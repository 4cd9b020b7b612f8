import { floristMore } from './floristMore';
import { orchardMore } from './orchardMore';
import { pantryMore } from './pantryMore';

/** Goods that merchants have added to their first ones, by shop and category; the newest first. */
export const moreInShops = [orchardMore, pantryMore, floristMore];
