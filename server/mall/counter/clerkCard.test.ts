import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import './clerkCard';
import { giveCard } from '../people/card';
import { BAKING, FRUIT, TEA } from '../seeds/cards';
import { often } from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { openDatabase, row, run } from '../../base/database';
import { timeChange } from '@/resources/base/format';
import { MINUTE } from '@/resources/base/time';
import { cardCode, cardDetail, cardList, givenCard, type MallCard } from '@/resources/mall/people/card';
import {
  cardToUse,
  clerkCard,
  clerkCards,
  redeemCard,
  type ClerkCard,
} from '@/resources/mall/counter/clerkCard';
import { codeMeaning } from '@/resources/mall/posters/poster';

type Person = ReturnType<typeof person>;
let clerk: Person, merchant: Person, admin: Person;
beforeAll(() => {
  openDatabase();
  [clerk, merchant, admin] = [demo.clerk, demo.merchant, demo.admin].map(person) as [Person, Person, Person];
});
afterEach(() => void vi.useRealTimers());

let phones = 0;
const next = () => person(`1360000${String(++phones).padStart(4, '0')}`);

/** The content of the code that a holder shows for a card. */
async function shown(who: Person, cardId: number) {
  const { file_path } = await who.askMall(cardCode, { cardId });
  const token = new URL(file_path).searchParams.get('scene')!;
  const { detail } = await askMall(codeMeaning, { token });
  expect(detail.path).toBe('pages/card/clerk/clerk');
  return { token, code: detail.data as { cardId: number; qr_code_id: number } };
}
const use = (who: Person, code: { cardId: number; qr_code_id: number }, number: string | number) =>
  who.askMall(redeemCard, { ...code, use_number: String(number) });
const left = (id: number) => row<{ uses: number }>('SELECT uses FROM mall_cards_held WHERE id = ?', id)!.uses;
const found = async (who: Person, keyword: string, type: 0 | 1 = 0): Promise<ClerkCard[]> =>
  (await who.askMall(clerkCards, { type, keyword, page: 1 })).list;

test('a code uses a card once, and its number at the counter doesn’t allow taking the card', async () => {
  const me = next();
  const card = giveCard(me.id, TEA);
  const { code } = await shown(me, card);
  expect(await next().askMall(givenCard, { cardId: code.cardId, receive: 1 })).toBe('卡券不存在');
  expect((await clerk.askMall(cardToUse, code)).card).toMatchObject({
    id: code.cardId,
    number: 5,
    use_number: 0,
    is_use: 0,
    receive_id: 0,
    is_store_permission: 1,
    clerk_number: 0,
    clerk_history: [],
  });

  for (const number of ['', 0, -1, 1.5, 'x', 1e12])
    expect(await use(clerk, code, number)).toBe('核销次数须是大于0的整数');
  expect(await use(clerk, code, 6)).toBe('该卡券只剩5次，不能核销6次');
  const answers = [
    ...(await often(() => use(clerk, code, 3))),
    ...(await Promise.all([use(admin, code, 1), use(clerk, code, 1)])),
  ];
  expect(answers.filter((one) => one !== '核销码已失效，请顾客重新打开二维码')).toEqual([
    { msg: '核销成功，剩余2次', is_clerk: 1, surplus_number: 2 },
  ]);
  expect(left(card)).toBe(2);
  expect((await clerk.askMall(cardToUse, code)).card.clerk_number).toBe(1);
  expect((await me.askMall(cardDetail, { cardId: card })).card.surplus_number).toBe(2);

  // The card's history goes along when it is given away.
  const friend = next();
  const { id } = await friend.askMall(givenCard, { cardId: card, receive: 1 });
  const { code: theirs } = await shown(friend, id);
  await use(clerk, theirs, 2);
  const { card: usedUp } = await admin.askMall(clerkCard, { cardId: theirs.cardId });
  expect(usedUp).toMatchObject({ use_number: 5, is_use: 1 });
  expect(usedUp.clerk_history).toMatchObject([
    { number: 2, clerk_name: '苏晴', store_name: '邻里商城 滨江花园店' },
    { number: 3 },
  ]);
  expect(
    (await friend.askMall(cardList, { status: 2, page: 1 })).list.map((one: MallCard) => one.id),
  ).toEqual([id]);
});

test('a code expires after some minutes', async () => {
  const me = next();
  const card = giveCard(me.id, TEA);
  const { token, code } = await shown(me, card);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 6 * MINUTE });
  expect(await askMall(codeMeaning, { token })).toBe('二维码已失效');
  expect((await clerk.askMall(cardToUse, code)).card.clerk_number).toBe(1);
  expect(await use(clerk, code, 1)).toBe('核销码已失效，请顾客重新打开二维码');
  expect(left(card)).toBe(5);
});

test('when several clerks use the same card from their lists at once, it is used once', async () => {
  const me = next();
  const card = giveCard(me.id, TEA);
  const { cardId } = (await shown(me, card)).code;
  const listed = { cardId, qr_code_id: -1 };
  await Promise.all([clerk, admin, clerk].map((who) => use(who, listed, 1)));
  expect(left(card)).toBe(4);
  expect((await found(clerk, ''))[0]!.id).toBe(cardId);
  // A repeated request, as after a lost answer, counts as the same use.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10_000 });
  const asked = { ...listed, use_number: '2', key: 'lost' };
  expect(await clerk.askMall(redeemCard, asked)).toEqual(await clerk.askMall(redeemCard, asked));
  expect(left(card)).toBe(2);
});

test('a card can only be used at its stores, and only they see its holder', async () => {
  const me = next();
  const [tea, fruit] = [giveCard(me.id, TEA), giveCard(me.id, FRUIT)];
  for (const [card, taker, other] of [
    [tea, clerk, merchant],
    [fruit, merchant, clerk],
  ] as const) {
    const { code } = await shown(me, card);
    const { card: read } = await other.askMall(cardToUse, code);
    expect(read).toMatchObject({ is_store_permission: 0, name: '', nickname: '', mobile: '' });
    expect(await use(other, code, 1)).toBe('无该门店核销权限');
    for (const who of [me, next()]) {
      expect(await who.askMall(cardToUse, code)).toBe('您不是核销员，不能核销');
      expect(await who.askMall(clerkCard, code)).toBe('您不是核销员，不能核销');
      expect(await who.askMall(clerkCards, { type: 0, keyword: '', page: 1 })).toBe('您不是核销员，不能核销');
      expect(await use(who, code, 1)).toBe('您不是核销员，不能核销');
    }
    expect((await taker.askMall(cardToUse, code)).card.mobile).toMatch(/^136/);
    expect(await use(taker, code, 1)).toMatchObject({ is_clerk: 1 });
  }
});

test('clerks find the cards of their stores by name, holder and phone', async () => {
  const me = next();
  const phone = `1360000${String(phones).padStart(4, '0')}`;
  run('UPDATE accounts SET name = ? WHERE id = ?', '潘多拉', me.id);
  const [over] = [BAKING, TEA, FRUIT].map((card) => giveCard(me.id, card));
  run('UPDATE mall_cards_held SET uses = 0 WHERE id = ?', over!);
  for (const keyword of ['潘多', phone])
    expect((await found(clerk, keyword)).map(({ name }) => name)).toEqual([expect.stringContaining('奶茶')]);
  expect(await found(clerk, '潘多', 1)).toMatchObject([{ is_use: 1 }]);
  expect((await found(clerk, '奶茶')).some(({ nickname }) => nickname === '潘多拉')).toBe(true);
  expect((await found(merchant, '潘多')).map(({ name }) => name)).toEqual([expect.stringContaining('水果')]);

  // The list is as fast with thousands of cards.
  const until = timeChange(Date.now() + 1e9);
  run(
    `WITH RECURSIVE n (i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM n WHERE i < 5000)
     INSERT INTO mall_cards_held (id, at_counter, card, account, uses, until, cause)
     SELECT i, i, ?, ?, 1, ?, '' FROM n`,
    TEA,
    me.id,
    until,
  );
  const { list, pagination } = await clerk.askMall(clerkCards, { type: 0, keyword: '潘多', page: 501 });
  expect([list.length, pagination.page_count]).toEqual([1, 501]);
});
