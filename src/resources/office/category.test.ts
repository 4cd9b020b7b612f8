/*
 * Checks that `leadsTo` recognises a page by parameters that `paramsOf` has read.
 */
import { expect, test } from 'vitest';
import { leadsTo, paramsOf, type LinkOption } from './category';

const goods: LinkOption = {
  name: '商品详情',
  value: '/pages/goods/goods',
  open_type: 'navigate',
  params: [{ key: 'id', desc: '请填写商品ID', is_required: true, value: '5' }],
};
// The number 5 matches only because `paramsOf` turns values into texts; "{}" gives no parameters,
// where the page has one.
test.each([
  ['a list', [{ key: 'id', value: '5' }], true],
  ['its JSON text', '[{"key":"id","value":5}]', true],
  ['another page’s', '[{"key":"id","value":"6"}]', false],
  ['nothing that can be read', '{}', false],
])('the parameters of an advert’s page: %s', (_, told, leads) => {
  const advert = { advert_url: goods.value, advert_params: paramsOf(told) };
  expect(leadsTo(goods, advert)).toBe(leads);
});
