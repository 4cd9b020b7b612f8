/*
 * Checks share material through the mall's calls: how the list is sorted, pinned and paged, how
 * the page of goods links to it, and how the video of goods is published. The tests share one
 * seeded database, opened once, and run in order. The second takes goods off the shelf and leaves
 * them so, which is why the third picks its goods from a list asked anew.
 */
import { beforeAll, expect, test } from 'vitest';
import './quickShare';
import '../pages/goodsPage';
import '../goods/goodsVideo';
import { askMall } from '../../../tests/person';
import { openDatabase, run } from '../../base/database';
import { settings } from '../../base/settings';
import { addMaterial, articleUrl, goodsDetail } from '@/resources/mall/goods/goods';
import { materials, type QuickShareItem } from '@/resources/mall/plugins/quickShare';

beforeAll(openDatabase);

type Asked = Parameters<NonNullable<(typeof materials)['types']>>[0];
/**
 * A size of 100 brings the whole list as one page, which tests can then compare with shorter
 * pages.
 */
const found = async (asked: Partial<Asked>): Promise<QuickShareItem[]> =>
  (await askMall(materials, { tab: 'goods', sort: 1, page: 1, size: 100, ...asked })).list;

test('pinned material comes first in every order', async () => {
  const orders = await Promise.all([1, 2, 3, 4, 5, 6].map((sort) => found({ sort })));
  const [pinned] = orders[0]!;
  expect(pinned!.is_top).toBe(1);
  const rest = orders.map(([first, ...others]) => {
    expect(first).toEqual(pinned);
    return others.map(({ id }) => id);
  });
  expect(rest[0]).toHaveLength(11);
  // Sorts 1 and 2, 3 and 4, 5 and 6 are opposites. Rows with equal keys would stand by ascending
  // id both ways, so this needs seeded material without ties.
  for (const at of [0, 2, 4]) expect(rest[at + 1]).toEqual(rest[at]!.toReversed());
  expect(new Set(rest.map(String)).size).toBe(6);

  // The pinned row and the 11 others fill pages of 5, 5 and 2.
  const pages = await Promise.all([1, 2, 3].map((page) => found({ page, size: 5 })));
  expect(pages.flat()).toEqual(orders[0]);
});

test('the page of goods links to their material, as long as they are on the shelf', async () => {
  const [{ goods_id, id }] = (await found({})) as [QuickShareItem];
  const { goods } = await askMall(goodsDetail, { id: goods_id });
  expect(goods.extra_quick_share.url).toMatch(new RegExp(`\\?goods_id=${goods_id}$`));
  expect((await found({ goods_id })).map((one) => one.id)).toEqual([id]);
  run('UPDATE mall_goods SET shelved = 0 WHERE id = ?', goods_id);
  expect([await found({ goods_id }), await found({ id })]).toEqual([[], []]);
});

test('a video is published once, and its link is available after a while', async () => {
  const all = await found({});
  const withVideo = all.find(({ is_video_number }) => is_video_number)!.goods_id;
  const without = all.find(({ is_video_number }) => !is_video_number)!.goods_id;
  expect(await askMall(addMaterial, { goods_id: without })).toBe('该商品暂无视频');
  const media = await askMall(addMaterial, { goods_id: withVideo });
  expect(await askMall(addMaterial, { goods_id: withVideo })).toEqual(media);
  expect(await askMall(articleUrl, media)).toEqual({ url: '' });
  // Moves the publication back by the delay instead of waiting for it.
  run('UPDATE mall_articles SET at = at - ?', settings.operatorDelay);
  const { url } = await askMall(articleUrl, media);
  expect(url).toMatch(new RegExp(`/#/pages/goods/video\\?goods_id=${withVideo}$`));
});
