import { addToShelves } from './fill';
import { moreInShops } from './moreInShops';
import { commentOn } from '../goods/comment';
import { findGoods } from '../goods/goods';
import { seedPosts } from '../pages/shopPost';
import { table } from '../../base/database';

/**
 * Adds goods to the shops of three merchants (`moreInShops`), with comments of neighbours. Then it adds the posts of
 * these shops, which show the goods. The schema is empty, as all go into existing tables.
 */
table('', () => {
  // The goods are added one by one, the oldest first, so that newer goods get higher ids. `addToShelves` expects each
  // below the name of its category.
  const newestFirst = moreInShops.flatMap((goodsByCategory) =>
    Object.entries(goodsByCategory).flatMap(([category, categoryGoods]) =>
      categoryGoods.map((goods) => ({ [category]: [goods] })),
    ),
  );
  const goodsIds = newestFirst.reverse().flatMap((goods) => addToShelves(goods));
  commentOn(findGoods(`id IN (${goodsIds.join()}) ORDER BY id`));
  seedPosts();
});
