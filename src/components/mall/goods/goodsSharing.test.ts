/*
 * Checks which page and which goods id `sharingOnPage` puts into the shared link and the poster's
 * address.
 */
import { expect, test } from 'vitest';
import { sharingOnPage } from './goodsSharing';

const goods = {
  id: 7,
  name: '当季新米',
  cover_pic: '',
  price: '45.90',
  sign: '' as const,
  page_url: '/pages/goods/goods?id=7',
};

test('on a sale’s page that page is shared, even if the record names the ordinary one', () => {
  // The query's `goods_id` 5 wins over the record's `id` 7, as goods can have another id in a
  // sale.
  const bargain = sharingOnPage(
    { route: 'plugins/bargain/goods/goods', query: { goods_id: '5', user_id: '9' } },
    goods,
  );
  expect(bargain.shared).toMatchObject({ path: '/plugins/bargain/goods/goods', params: { goods_id: '5' } });
  expect(bargain.shared.params).not.toHaveProperty('user_id');
  expect(decodeURIComponent(bargain.url)).toMatch(/bargain\/poster\b.*goods_id=5/);

  // `page_url` names the open page here, so the record is shared unchanged; its `id` 7 becomes
  // `goods_id` for the poster.
  const usual = sharingOnPage({ route: 'pages/goods/goods', query: { id: '7', reward_id: '3' } }, goods);
  expect(usual.shared).toMatchObject({ path: '/pages/goods/goods', params: { id: '7' } });
  expect(decodeURIComponent(usual.url)).toMatch(/poster\/goods\b.*goods_id=7/);
});
