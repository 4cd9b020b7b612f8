import { floristMore } from './floristMore';
import { orchardMore } from './orchardMore';
import { pantryMore } from './pantryMore';

/** What merchants have besides the goods with which they began; the newest first. */
export const moreInShops = [orchardMore, pantryMore, floristMore];
