import * as v from 'valibot';
import { atOwnPrice, bodyOf, goodsNamed, goodsFinder, shownBody } from './articleBody';
import { codeFor } from '../scene';
import { findGoods, type GoodsRow } from '../goods/goods';
import { shopOf, shopToVisit } from '../goods/shops';
import { sharedPoster } from '../posters/poster';
import { shopPosts as seeds } from '../seeds/shopPosts';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { limitAndOffset } from '../../base/paging';
import { id, paging, text } from '../../base/shapes';
import {
  postPoster,
  shopPost,
  shopPosts,
  shopPostTags,
  storePoster,
  type ShopPost,
} from '@/resources/mall/pages/shopPost';

/** A post by which a shop tells its news. */
interface PostRow {
  id: number;
  mch: number;
  /** The name and the colour of its tag. */
  tag: string;
  colour: string;
  title: string;
  abstract: string;
  /** The number of users who have read the post. */
  readers: number;
  /** Paths as JSON. */
  pictures: string;
  /** The ids of the goods under the post, as JSON. */
  goods: string;
}

// `readers` is only the made-up number from before the first start: since then, `mall_shop_post_readers` has each
// reader. `body` is the article, as `bodyOf` makes it, in JSON.
table(
  `CREATE TABLE mall_shop_tags (
    id INTEGER PRIMARY KEY, mch INTEGER NOT NULL REFERENCES mall_shops, name TEXT NOT NULL, colour TEXT NOT NULL
  );
  CREATE INDEX mall_shop_tags_of ON mall_shop_tags (mch);
  CREATE TABLE mall_shop_posts (
    id INTEGER PRIMARY KEY, mch INTEGER NOT NULL REFERENCES mall_shops,
    tag INTEGER NOT NULL REFERENCES mall_shop_tags, title TEXT NOT NULL, abstract TEXT NOT NULL,
    readers INTEGER NOT NULL, pictures TEXT NOT NULL, goods TEXT NOT NULL, body TEXT NOT NULL
  );
  CREATE INDEX mall_shop_posts_of ON mall_shop_posts (mch);
  CREATE TABLE mall_shop_post_readers (
    post INTEGER NOT NULL REFERENCES mall_shop_posts, account INTEGER NOT NULL REFERENCES accounts,
    PRIMARY KEY (post, account)
  );`,
);

/** Adds the made-up posts of the shops. Their goods have to exist already. */
export function seedPosts() {
  for (const [shop, { tags, posts }] of Object.entries(seeds)) {
    const mch = Number(shop);
    const tagIds = new Map(
      Object.entries(tags).map(([name, colour]) => [name, insert('mall_shop_tags', { mch, name, colour })]),
    );
    // The seeds have the newest post first; here it is added last.
    // `more` are parts of the article that follow its text.
    for (const { tag, pictures: files, goods, text, more = [], ...post } of posts.toReversed()) {
      // The pictures' common name, and their number.
      const [name, count] = files ?? ['', 0];
      const pictures = Array.from(
        { length: count },
        (_, index) => `/images/mall/shop-posts/${name}-${index + 1}.png`,
      );
      insert('mall_shop_posts', {
        ...post,
        mch,
        tag: tagIds.get(tag)!,
        pictures: JSON.stringify(pictures),
        goods: JSON.stringify(goodsNamed(goods, mch)),
        body: JSON.stringify([...bodyOf(text, pictures, mch), ...more]),
      });
    }
  }
}

/** Finds posts by a condition in SQL, which can also have an order and a limit. Pass input from outside in `values`. */
const findPosts = (where: string, ...values: (string | number)[]) =>
  rows<PostRow>(
    `SELECT posts.id, posts.mch, tags.name AS tag, colour, title, abstract, pictures, goods,
       readers + (SELECT count(*) FROM mall_shop_post_readers WHERE post = posts.id) AS readers
     FROM mall_shop_posts AS posts JOIN mall_shop_tags AS tags ON tags.id = posts.tag WHERE ${where}`,
    ...values,
  );

/** A post of a shop; refuses it if the shop is closed. With a `visitor`, the visit to the shop is counted. */
function postOf({ id, mch_id }: { id: number; mch_id: number }, visitor?: AccountRow) {
  shopToVisit(mch_id, visitor);
  const [post] = findPosts('posts.id = ? AND posts.mch = ?', id, mch_id);
  if (!post) throw new Refusal('动态不存在或已删除', 404);
  return post;
}

const picturesOf = ({ pictures }: PostRow) => JSON.parse(pictures) as string[];

/** Posts as lists show them. */
function shownPosts(found: PostRow[], user?: AccountRow) {
  const goodsIds = found.map(({ goods }) => JSON.parse(goods) as number[]);
  const findByIds = goodsFinder(goodsIds.flat(), user);
  return found.map((post, index): ShopPost => {
    const { id, mch: mch_id, title, abstract, tag: name, colour: color, readers: read_number } = post;
    return {
      id,
      mch_id,
      title,
      abstract,
      read_number,
      tag: { name, extra_attributes: { color } },
      pic_url: picturesOf(post).map((pic_url) => ({ pic_url })),
      // With the price that this user pays.
      goods_list: findByIds(goodsIds[index]!).map(atOwnPrice),
    };
  });
}

const shopField = { mch_id: id() };
const postForm = v.object({ ...shopField, id: id() });

answerAll(
  shopPosts,
  v.object({ ...shopField, ...paging, keyword: text(), tag_id: id() }),
  ({ asked: { mch_id, page, size, keyword, tag_id }, user }) => {
    shopToVisit(mch_id, user);
    const found = findPosts(
      `posts.mch = ?1 AND (?2 = 0 OR posts.tag = ?2)
       AND (instr(lower(title), lower(?3)) OR instr(lower(abstract), lower(?3)))
       ORDER BY posts.id DESC LIMIT ?4 OFFSET ?5`,
      mch_id,
      tag_id,
      keyword,
      ...limitAndOffset({ page, size }),
    );
    return { list: shownPosts(found, user) };
  },
);

answerAll(shopPostTags, v.object(shopField), ({ asked: { mch_id } }) => {
  shopToVisit(mch_id);
  return {
    list: rows<{ id: number; name: string }>(
      'SELECT id, name FROM mall_shop_tags WHERE mch = ? ORDER BY id',
      mch_id,
    ),
  };
});

/** The page that a post's QR code opens, with the user who shares it. */
const pageOf = ({ id, mch: mch_id }: PostRow, user?: AccountRow) => ({
  path: 'plugins/mch/shop/weitao-detail',
  data: { id, mch_id, ...(user && { user_id: user.id }) },
});

answerAll(shopPost, postForm, ({ asked, user, root }) => {
  const { id } = postOf(asked, user);
  // The reader is counted first, so the post is read again below.
  if (user) run('INSERT OR IGNORE INTO mall_shop_post_readers VALUES (?, ?)', id, user.id);
  const post = postOf(asked);
  const { body } = row<{ body: string }>('SELECT body FROM mall_shop_posts WHERE id = ?', id)!;
  return {
    detail: {
      ...shownPosts([post], user)[0]!,
      detail: shownBody(body, user),
      qr_code_url: codeFor(root, pageOf(post, user)),
      // Empty: the post is shared with its own title and picture.
      share_title: '',
      share_pic_url: '',
    },
  };
});

/**
 * The number of pictures on a poster, which is also its layout: all `wanted` ones, or only the first if some are
 * missing.
 */
const layoutFor = (pics: string[], wanted: number) => (pics.length < wanted ? 1 : wanted);

const covers = (found: Pick<GoodsRow, 'cover'>[]) => found.map(({ cover }) => cover);
/** The covers of a shop's best-selling goods, for posters that need more pictures. */
const bestSellingCovers = (mch: number) =>
  covers(findGoods('onShelf = 1 AND mch = ? ORDER BY sold DESC LIMIT 4', mch));

answer(storePoster, v.object(shopField), ({ asked: { mch_id }, user, root }) => {
  const { name: goods_name } = shopToVisit(mch_id);
  const pics = bestSellingCovers(mch_id);
  // On this poster, texts about the shop stand in the places for the goods' name and price.
  return sharedPoster(
    root,
    user,
    { says: '常去的小店', goods_name, pics, price: '进店逛逛', note: '邻居开的店，就在身边' },
    { path: 'plugins/mch/shop/shop', data: { mch_id } },
    layoutFor(pics, 4),
  );
});

answer(postPoster, postForm, ({ asked, user, root }) => {
  const post = postOf(asked);
  const ownPictures = picturesOf(post);
  const linkedGoods = findGoods('id IN (SELECT value FROM json_each(?))', post.goods);
  // The number of pictures on the poster. A single picture of the post is the large one, above 2 covers of goods. Two
  // pictures fill the poster. All other posts get 4: their own pictures, followed by covers if there are fewer.
  const wanted = [4, 3, 2][ownPictures.length] ?? 4;
  const pics = [...new Set([...ownPictures, ...covers(linkedGoods), ...bestSellingCovers(post.mch)])].slice(
    0,
    wanted,
  );
  return sharedPoster(
    root,
    user,
    { says: '想给你看看', goods_name: post.title, pics, price: shopOf(post.mch).name, note: post.tag },
    pageOf(post, user),
    layoutFor(pics, wanted),
  );
});
