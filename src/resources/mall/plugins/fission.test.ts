/*
 * Checks the grid of friends and rewards, and the texts and pages of rewards, on fixtures cut down
 * to a few fields and cast where needed. The layout test passes plain milestone numbers to `draw`,
 * which flattens the result of `gridOf` into one line. Friends are named by their position, so
 * nicknames reveal the order of filling.
 */
import { expect, test } from 'vitest';
import {
  columnsOf,
  gridOf,
  pageOfReward,
  rewardName,
  rewardTitle,
  shortAmount,
  type InviteReward,
} from './fission';

const reward = (people_number: number) => ({ status: 'cash', people_number }) as InviteReward;
const friends = (count: number) =>
  Array.from({ length: count }, (_, at) => ({ nickname: `${at}`, avatar: '', real_reward: '2.00' }));

/** The grid as a text: "2" is the reward for two friends, "0-1/1" are the cells 0 to 1 in one column. */
const draw = (milestones: number[], number: number, style = 1) =>
  gridOf({ style, number }, reward(0), milestones.map(reward), [])
    .map((entry) => {
      // The order of these checks matters: rewards have `people_number`, single cells have
      // `index`, and what is left is a block.
      if ('people_number' in entry) return entry.people_number;
      if ('index' in entry) return `${entry.index}`;
      return `${entry.list[0]!.index}-${entry.list.at(-1)!.index}/${entry.number}`;
    })
    .join(' ');

test('cells and rewards fill rows of five columns', () => {
  // After the reward for 6 one column is free, so the 13 cells before 19 split into 2, 10 and 1.
  // The 4 cells before 37 need two columns, but stretch over the three free ones.
  expect(draw([2, 6, 19, 33, 37], 100)).toBe(
    [
      '0 0-1/1 2 2-5/2 6 6-7/1 8-17/5 18-18/1 19 19-22/2 23-32/5 33 33-36/3 37 37-42/3',
      '43-52/5 53-62/5 63-72/5 73-82/5 83-92/5 93-98/5',
    ].join(' '),
  );
  // Seven cells need four columns, which become five; as they end at the edge, five more are
  // added.
  expect(draw([2], 10)).toBe('0 0-1/1 2 2-8/10');
  // The repeated 2 needs no new cells, so no empty block separates its rewards.
  expect(draw([2, 2, 9], 10)).toBe('0 0-1/1 2 2 2-7/3 8-8/1 9');
  expect(draw([2, 12], 13)).toBe('0 0-1/1 2 2-11/5 12');
  expect(draw([2], 4, 2)).toBe('0 0 1 2');
  expect([1, 5, 7, 10].map((number) => columnsOf({ number, list: [] }))).toEqual([1, 5, 2, 5]);
});

test('friends fill the cells in the order of joining', () => {
  // The first reward takes one of the five places, so the last two friends get no cell.
  const taken = gridOf({ style: 1, number: 5 }, reward(0), [reward(2)], friends(6)).flatMap((entry) =>
    'list' in entry ? entry.list.map((cell) => [cell.is_exchange, cell.reward?.nickname]) : [],
  );
  expect(taken).toEqual([0, 1, 2, 3].map((at) => [1, `${at}`]));
  expect(gridOf({ style: 1, number: 5 }, reward(0), [], friends(1)).at(-1)).toMatchObject({
    list: [{ is_exchange: 1 }, { is_exchange: -2, reward: null }, {}, {}],
  });
});

test.each([
  ['2.00', '2.00'],
  ['2000.00', '2000'],
  ['10000.50', '1万'],
  ['15999.00', '1.5万'],
])('an amount of %s reads %s', (amount, text) => expect(shortAmount(amount)).toBe(text));

// The kind is appended unless the title already ends with it.
test.each([
  [{ status: 'cash', real_reward: '5.00', name: '' }, '5元现金红包'],
  [{ status: 'cash', real_reward: '12345.60', name: '' }, '12345.6元现金红包'],
  [{ status: 'cash', real_reward: '6.60', name: '现金红包' }, '6.6元现金红包'],
  [{ status: 'integral', real_reward: '500', name: '' }, '500积分'],
  [{ status: 'balance', real_reward: '', name: '余额红包' }, '余额红包'],
  [{ status: 'integral', real_reward: '', name: '100积分' }, '100积分'],
  [{ status: 'coupon', real_reward: '1', name: '满39减8' }, '满39减8优惠券'],
  [{ status: 'coupon', real_reward: '', name: '新人优惠券' }, '新人优惠券'],
  [{ status: 'goods', real_reward: '1', name: '水饺，一袋40只' }, '水饺，一袋40只'],
] as const)('%o is called %s', (gift, name) => expect(rewardName(gift)).toBe(name));

test('coupons without a name are counted', () =>
  expect(rewardTitle({ status: 'coupon', real_reward: '1' })).toBe('1张'));

test('the page for a reward depends only on its kind', () => {
  // Both ids are present for each kind, so `status` alone must select the page.
  const reward = { coupon: { id: 5 }, card: { user_card_id: 7 } } as InviteReward;
  const pages = (['coupon', 'card', 'balance', 'goods', 'cash'] as const).map((status) =>
    pageOfReward({ ...reward, status }),
  );
  expect(pages).toEqual([
    '/pages/goods/list?coupon_id=5',
    '/pages/card/details/details?id=7',
    '/pages/balance/balance',
    undefined,
    undefined,
  ]);
});
