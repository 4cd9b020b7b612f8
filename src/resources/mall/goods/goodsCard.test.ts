/*
 * Pins down what a goods card shows and which page a tap on it opens. Each table row changes a few
 * fields of one shared sample, passes the result to `cardOf` or `pageOnTap`, and compares what
 * comes back. Sales aren't mocked, so rows with a `sign` also depend on that sale's entry in
 * `../sale`. The cases share only constants that they copy by spreading, so they can run in any
 * order.
 */
import { expect, test } from 'vitest';
import { cardOf, pageOnTap, type GoodsLook, type ListStyle, type CardTexts } from './goodsCard';
import type { MallGoods } from './goods';

/**
 * In stock, reduced from 39.90 to 29.90 and open to everybody, so that a row has to name only the
 * fields that change the outcome. Changing a value here shifts the expectations of many rows.
 */
const basket: MallGoods = {
  id: 7,
  mch_id: 0,
  type: 'goods',
  sign: '',
  page_url: '/pages/goods/goods?id=7',
  video_url: '',
  name: '藤篮',
  cover_pic: '',
  price: '29.90',
  original_price: '39.90',
  is_negotiable: 0,
  is_level: 0,
  level_price: '0.00',
  sales: 12,
  unit: '件',
  goods_stock: 4,
  buy_goods_auth: true,
  vip_card_appoint: { discount: '', is_vip_card_user: 0 },
};
/**
 * Numbers and a text are mixed on purpose: `isOn` has to accept both.
 */
const setting = { is_show_stock: '1', is_list_underline_price: 1, is_show_sales_num: 1, negotiable_text: '' };

/**
 * The row's title, the fields laid over `basket`, the other arguments of `cardOf`, and the part of
 * its result to check.
 */
type Case = [string, Partial<MallGoods>, { style?: ListStyle; look?: GoodsLook; own?: CardTexts }, object];
// Several rows sit on a boundary. A `level_price` of "0.00" still counts as a member price, since
// the check is `>= 0`, while "-1" doesn't. An original price of "29.90" equals the price, so there
// is no old one. In three columns the button is off unless `showBuyBtn` turns it on, and even then
// only an icon fits.
test.each<Case>([
  ['ordinary goods', {}, {}, { price: '¥29.90', old: '¥39.90', said: '已售 12件', button: 'cart' }],
  [
    'goods of which no more is told are for everybody',
    { buy_goods_auth: undefined, unit: undefined, type: undefined, goods_stock: undefined },
    {},
    { said: '已售 12', button: 'cart', isSoldOut: false },
  ],
  [
    'prices that a server writes as numbers',
    { price: 25.9, original_price: 30 } as never,
    {},
    { price: '¥25.90', old: '¥30.00' },
  ],
  [
    'a price in ten thousands, as a list writes it',
    { price: '1.20w', is_level: 1, level_price: '1.10w' },
    {},
    { price: '¥1.20w', member: true },
  ],
  [
    'a name and a price that stand elsewhere',
    { name: '', goods_name: '竹篮', price: '', goods: { price: '19.9' } },
    {},
    { name: '竹篮', price: '¥19.90' },
  ],
  ['goods to be won', { sign: 'lottery' }, {}, { price: '免费', old: '¥39.90' }],
  ['a price that was never higher', { original_price: '29.90' }, {}, { old: '' }],
  [
    "a member's price takes the place of the old one",
    { is_level: 1, level_price: '0.00' },
    {},
    { member: true, old: '', said: '' },
  ],
  ['no member price', { is_level: 1, level_price: '-1' }, {}, { member: false, old: '¥39.90' }],
  [
    'a price on request stands alone',
    { is_negotiable: 1, is_level: 1 },
    {},
    { price: '价格面议', member: false, old: '', button: '' },
  ],
  ['sold out', { goods_stock: 0 }, {}, { isSoldOut: true, price: '¥29.90', button: '' }],
  ['no piece of any kind', { goods_num: 0 }, {}, { isSoldOut: true, button: '' }],
  ['not for everybody', { buy_goods_auth: false }, {}, { said: '您暂无权限购买该商品', button: 'cart' }],
  [
    'a sale is bought on its own page',
    { sign: 'pintuan', people_num: 3 },
    {},
    { tag: '拼团', sale: '3人团', said: '', button: '' },
  ],
  [
    'a bundle has a tag of its own',
    { sign: 'pintuan', composition_id: 1, tag: '早餐组合' },
    {},
    { tag: '早餐组合' },
  ],
  [
    "a list's own words",
    { sign: 'pintuan', people_num: 3 },
    { own: { tag: '', extra: '已团86件', button: '去参团' } },
    { tag: '', said: '已团86件', sale: '', button: '去参团' },
  ],
  ['a strip has little room', {}, { style: 0 }, { said: '', button: '', hasMarks: false }],
  ['a strip shows how a flash sale goes', { sign: 'flash_sale' }, { style: 0 }, { bar: true }],
  [
    'a template with words on its button',
    { sign: 'booking' },
    { look: { buyBtn: 'text', buyBtnText: '预约' } },
    { button: '预约' },
  ],
  [
    'the same in three columns',
    {},
    { style: 3, look: { buyBtn: 'text', buyBtnText: '买', showBuyBtn: 1 } },
    { button: '' },
  ],
  [
    'an icon in three columns',
    {},
    { style: 3, look: { buyBtn: 'add', showBuyBtn: true } },
    { button: 'add' },
  ],
  ['centred words', {}, { look: { textStyle: 2 } }, { button: '' }],
  [
    'switches arrive as numbers and texts',
    { is_level: 1 },
    { look: { showGoodsName: 0, showGoodsPrice: '0', showBuyBtn: false } },
    { name: '', price: '', old: '', member: false, button: '' },
  ],
])('%s', (_case, more, { style = 2, look, own }, shown) => {
  // `toMatchObject` ignores keys that a row leaves out. An `undefined` in `more` overwrites the
  // field of `basket`, which is how a row imitates a field that the server didn't send.
  expect(cardOf({ ...basket, ...more }, style, setting, look, own)).toMatchObject(shown);
});

test('marks follow the settings of the mall', () => {
  // With no settings at all, each of these marks is off, even though the stock is 0.
  expect(cardOf({ ...basket, goods_stock: 0 }, 2, {})).toMatchObject({ isSoldOut: false, old: '', said: '' });
});

const video = { video_url: '/clip.mp4' };
/**
 * `id` is a text because the query of `page_url` is spread last and replaces the number 7;
 * `goods_id` isn't in that address and stays a number. `toEqual` tells the two apart.
 */
const ordinary = { id: '7', goods_id: 7 };
// Keys in the address win: `goods_id=9` replaces 7, while `id` stays 7. An `mch_id` of 0 is left
// out, but 2 is passed on. For "advance" and "gift", the sale's own function changes or adds
// parameters of the video page.
test.each<[string, Partial<MallGoods>, boolean, unknown[]]>([
  ['their page', {}, true, ['/pages/goods/goods', ordinary]],
  ['their video', video, true, ['pages/goods/video', { goods_id: 7, sign: '' }]],
  ['no video where the mall has none', video, false, ['/pages/goods/goods', ordinary]],
  [
    'no video of a bargain',
    { ...video, sign: 'bargain' },
    true,
    ['/pages/goods/goods', { ...ordinary, sign: 'bargain' }],
  ],
  [
    'a page whose address has keys of its own',
    { page_url: '/plugins/lottery/goods/goods?lottery_id=3&goods_id=9', sign: 'lottery', mch_id: 2 },
    false,
    ['/plugins/lottery/goods/goods', { id: 7, goods_id: '9', sign: 'lottery', mch_id: 2, lottery_id: '3' }],
  ],
  [
    'the usual page without an address',
    { page_url: undefined },
    false,
    ['pages/goods/goods', { id: 7, goods_id: 7 }],
  ],
  [
    'the goods behind a pre-sale',
    { ...video, sign: 'advance', goods_id: 9 },
    true,
    ['pages/goods/video', { goods_id: 9, sign: 'advance' }],
  ],
  [
    'a gift to share',
    { ...video, sign: 'gift' },
    true,
    ['pages/goods/video', { goods_id: 7, sign: 'gift', is_share: 1 }],
  ],
])('a tap opens %s', (_case, more, videosFirst, page) => {
  // Unlike in the table above, the whole result is compared, so an unexpected parameter with a
  // value fails the row.
  expect(pageOnTap({ ...basket, ...more }, videosFirst)).toEqual(page);
});
