import { addToShelves } from './fill';
import { moreInShops } from './moreInShops';
import { commentOn } from '../goods/comment';
import { findGoods } from '../goods/goods';
import { seedPosts } from '../pages/shopPost';
import { table } from '../../base/database';

/**
 * Adds the merchants' later goods with comments of neighbours, and then the posts of their shops, which show these
 * goods. The schema is empty, as all go into existing tables.
 */
table('', () => {
  // A shelf for each piece of goods: so they can be added one by one, the oldest first.
  const newestFirst = moreInShops.flatMap((shelf) =>
    Object.entries(shelf).flatMap(([category, goods]) => goods.map((one) => ({ [category]: [one] }))),
  );
  const goodsIds = newestFirst.reverse().flatMap((shelf) => addToShelves(shelf));
  commentOn(findGoods(`id IN (${goodsIds.join()}) ORDER BY id`));
  seedPosts();
});
