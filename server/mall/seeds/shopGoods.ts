import { addToShelves } from './fill';
import { moreInShops } from './moreInShops';
import { commentOn } from '../goods/comment';
import { findGoods } from '../goods/goods';
import { seedPosts } from '../pages/shopPost';
import { table } from '../../base/database';

table('', () => {
  const newestFirst = moreInShops.flatMap((shelf) =>
    Object.entries(shelf).flatMap(([name, all]) => all.map((one) => ({ [name]: [one] }))),
  );
  const goods = newestFirst.reverse().flatMap((one) => addToShelves(one));
  commentOn(findGoods(`id IN (${goods.join()}) ORDER BY id`));
  seedPosts();
});
