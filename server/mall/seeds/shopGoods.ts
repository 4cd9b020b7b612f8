import { addToShelves } from './fill';
import { moreInShops } from './moreInShops';
import { commentOn } from '../goods/comment';
import { findGoods } from '../goods/goods';
import { seedPosts } from '../pages/shopPost';
import { table } from '../../base/database';

table('', () => {
  const goods = moreInShops.flatMap(addToShelves);
  commentOn(findGoods(`id IN (${goods.join()}) ORDER BY id`));
  seedPosts();
});
