/*
 * Checks which rewards `rewardsOf` picks from the bits in `send_type`, and how it words them in
 * short and in full.
 */
import { expect, test } from 'vitest';
import { rewardsOf, type RechargePreset } from './recharge';

const preset = {
  id: 1,
  pay_price: '200',
  send_price: '20',
  send_integral: 100,
  lottery_limit: 3,
  member: { name: '金卡会员', level: 2, rights: [{ content: '九五折' }, { content: '生日礼物' }] },
  coupons: [{ type: 1, discount: '9', name: '满额折扣券' }],
  cards: [{ name: '洗车卡' }],
} as unknown as RechargePreset;
const coupon = { type: 2, sub_price: '10.00', name: '满减券' };

// 40 is 8 + 32, but without a game the chances are dropped, so only the coupon is left. 5 is 1 +
// 4, and a null member adds nothing.
test.each<[send_type: number, lottery: boolean, more: object, told: string[]]>([
  [0, true, {}, []],
  [63, true, {}, ['20余额', '100积分', '金卡会员', '9折满额折扣券', '洗车卡', '3次抽奖机会']],
  [32, false, {}, []],
  [40, false, { coupons: [coupon] }, ['10元满减券']],
  [8, false, { coupons: [] }, ['优惠券X0']],
  [24, false, { coupons: [coupon, coupon], cards: [{}, {}] }, ['优惠券X2', '卡券X2']],
  [5, false, { member: null }, ['20余额']],
])('the rewards of a recharge with the bits %i', (send_type, lottery, more, told) => {
  const rewards = rewardsOf({ ...preset, send_type, ...more } as RechargePreset, lottery);
  expect(rewards.map(({ mark, text }) => mark + text)).toEqual(told);
});

test('in full, each reward has its own lines', () => {
  // 39 is 1 + 2 + 4 + 32; coupons and cards are left out, as their `lines` are empty.
  const lines = rewardsOf({ ...preset, send_type: 39 }, true).map((reward) => reward.lines);
  expect(lines).toEqual([['￥20余额'], ['100积分'], ['九五折', '生日礼物'], ['3次抽奖机会']]);
});
