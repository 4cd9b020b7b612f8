/*
 * Checks the posts of shops through the calls that a visitor makes: lists, tags, single posts,
 * posters and the codes on them. The tests share one database and leave their changes in it. The
 * last one closes the rice shop, whose posts and tags earlier tests still need, so it has to stay
 * at the end.
 */
import { beforeAll, expect, test } from 'vitest';
import '../seeds/shopGoods';
import '../../base/payments';
import '../../storefront/goods';
import { askMall, person } from '../../../tests/person';
import { mergeAccounts } from '../../base/accountRecords';
import { openDatabase, row, run } from '../../base/database';
import { shopPosts as seeds } from '../seeds/shopPosts';
import { codeMeaning, type Poster } from '@/resources/mall/posters/poster';
import {
  postPoster,
  shopPost,
  shopPosts,
  shopPostTags,
  storePoster,
  type ShopPost,
} from '@/resources/mall/pages/shopPost';

const [RICE, FRUIT] = [1, 3];

beforeAll(openDatabase);

/**
 * Takes the type of the request from the call's own `types`, so it follows when the call changes.
 */
type Asked = Parameters<NonNullable<(typeof shopPosts)['types']>>[0];
const found = async (asked: Partial<Asked> = {}): Promise<ShopPost[]> =>
  (await askMall(shopPosts, { mch_id: FRUIT, page: 1, ...asked })).list;

test('posts are listed newest first, in pages, and filtered by word and tag together', async () => {
  const all = await found({ size: 100 });
  expect(all.length).toBeGreaterThan(10);
  expect(all.map(({ id }) => id)).toEqual(all.map(({ id }) => id).sort((one, other) => other - one));
  // Four pages of 4 hold at most 16 posts. Together with the check above, this needs between 11
  // and 16 posts in the seeds.
  const pages = await Promise.all([1, 2, 3, 4].map((page) => found({ page, size: 4 })));
  expect(pages.flat()).toEqual(all);

  const { list } = await askMall(shopPostTags, { mch_id: FRUIT });
  expect(list).toHaveLength(4);
  const tagged = await found({ tag_id: list[0].id });
  expect(new Set(tagged.map(({ tag }) => tag?.name))).toEqual(new Set([list[0].name]));
  // The query looks for the word just as it receives it, so the spaces must be gone before. Only
  // one post may meet both conditions.
  const both = await found({ tag_id: list[0].id, keyword: ' 车厘子 ' });
  expect(both.map(({ title }) => title)).toEqual([expect.stringContaining('车厘子')]);
});

test('a post shows all goods that it names', async () => {
  for (const [shop, { posts }] of Object.entries(seeds)) {
    const shown = await found({ mch_id: Number(shop), size: 100 });
    for (const { title, goods = [] } of posts) {
      const names = shown.find((post) => post.title === title)!.goods_list!.map(({ name }) => name);
      // The seeds name goods by a part of their name, so containing the word is enough.
      const missing = goods.filter((word) => !names.some((name) => name.includes(word)));
      expect(missing, title).toEqual([]);
    }
  }
});

test('a shop shows only its own posts, tags and goods', async () => {
  const [post] = await found();
  // The post exists, but in the other shop: a post is found only by its id and its shop together.
  expect(await askMall(shopPost, { mch_id: RICE, id: post!.id })).toBe('动态不存在或已删除');
  const [{ id: tag_id }] = (await askMall(shopPostTags, { mch_id: RICE })).list;
  expect(await found({ tag_id })).toEqual([]);
  for (const mch_id of [RICE, FRUIT])
    for (const { goods_list } of await found({ mch_id, size: 100 }))
      for (const goods of goods_list!) expect(goods.mch_id).toBe(mch_id);
});

test('a reader counts once, also when they come again or had two accounts', async () => {
  const { id } = (await found())[0]!;
  const asked = { mch_id: FRUIT, id };
  // Reads the number from the list, because opening the post would itself count a reader.
  const readers = async () => (await found())[0]!.read_number;
  const before = await readers();
  const [me, alsoMe, other] = ['13700000001', '13700000002', '13700000003'].map(person);
  // A visitor without an account is not counted.
  await askMall(shopPost, asked);
  // Twenty visits at once and one more add a single reader, since the table of readers has one row
  // for each post and account.
  await Promise.all(Array.from({ length: 20 }, () => me!.askMall(shopPost, asked)));
  expect((await me!.askMall(shopPost, asked)).detail.read_number).toBe(before + 1);
  await alsoMe!.askMall(shopPost, asked);
  await other!.askMall(shopPost, asked);
  expect(await readers()).toBe(before + 3);
  // Both accounts have read the post, so their two rows must become one: the number falls from 3
  // above the start to 2.
  mergeAccounts(alsoMe!.id, me!.id);
  expect(await readers()).toBe(before + 2);
});

test('only logged-in users get a poster, and its code opens the page and names the sharer', async () => {
  const { id } = (await found())[0]!;
  const me = person('13700000004');
  expect(await askMall(storePoster, { mch_id: FRUIT })).toBe('请先登录');
  const drawn: Poster[] = [
    await me.askMall(storePoster, { mch_id: FRUIT }),
    await me.askMall(postPoster, { mch_id: FRUIT, id }),
  ];
  for (const { pic_url } of drawn) expect(pic_url).toMatch(/\/uploads\/posters\/\w+\.png$/);

  // The code's address carries only a token, in `scene`. Whoever scans it, even without logging
  // in, gets the page and the id of the user who shared it.
  const { qr_code_url } = (await me.askMall(shopPost, { mch_id: FRUIT, id })).detail;
  const token = new URL(qr_code_url).searchParams.get('scene')!;
  expect((await askMall(codeMeaning, { token })).detail).toEqual({
    path: 'plugins/mch/shop/weitao-detail',
    data: { id, mch_id: FRUIT, user_id: me.id },
  });
  // Drawing the shop's poster must have stored the page that its code opens.
  expect(row('SELECT 1 FROM mall_scenes WHERE path = ?', 'plugins/mch/shop/shop')).toBeDefined();
});

test('an unknown shop and one that the mall has closed say so', async () => {
  // Fetched while the shop is open, as its list is refused afterwards.
  const { id } = (await found({ mch_id: RICE }))[0]!;
  const me = person('13700000005');
  const answers = (mch_id: number) =>
    Promise.all([
      askMall(shopPosts, { mch_id, page: 1 }),
      askMall(shopPostTags, { mch_id }),
      askMall(shopPost, { mch_id, id }),
      me.askMall(storePoster, { mch_id }),
      me.askMall(postPoster, { mch_id, id }),
    ]);
  run('UPDATE mall_shops SET shut = 1 WHERE id = ?', RICE);
  // Shops 0 and 77 don't exist, and the rice shop is closed by now. All five calls must refuse
  // each of them.
  for (const mch_id of [0, 77, RICE])
    for (const said of await answers(mch_id)) expect(said).toMatch(/^店铺不存在|已关闭$/);
});
