/*
 * Follows cards from the moment a user gets them, through giving them away, to their return with a
 * cancelled order. `giveCard` creates a held card directly, and the mall's requests then open,
 * take and list it. States that would take time or visits to a shop, such as an expired or partly
 * used card, are written straight into `mall_cards_held`. When a card is taken, the receiver gets
 * a card with a new id, while the giver still sees the old one, marked with the receiver.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import '../counter/clerkCard';
import { giveCard } from './card';
import { BAKING, LAUNDRY, STUDY, TEA } from '../seeds/cards';
import { officeWorks } from '../../../tests/buyer';
import { newBuyer, often, stock, unwanted } from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { mergeAccounts } from '../../base/accountRecords';
import { openDatabase, run } from '../../base/database';
import { mallMoney } from '../../base/payments';
import { mallUser } from '@/resources/account/mallUser';
import { cardCode, cardDetail, cardList, givenCard, type MallCard } from '@/resources/mall/people/card';
import { goodsDetail } from '@/resources/mall/goods/goods';
import { requestCancel } from '@/resources/mall/orders/refund';

let phones = 0;
/**
 * Each call makes another person, 13700000001 first, so that no cards of earlier tests get into a
 * list.
 */
const next = () => person(`1370000${String(++phones).padStart(4, '0')}`);
let me: ReturnType<typeof person>;
beforeAll(openDatabase);
beforeEach(() => {
  me = next();
});

type Person = Pick<typeof me, 'askMall'>;
/**
 * Without `receive` the same request only opens the card.
 */
const take = (cardId: number, who: Person) => who.askMall(givenCard, { cardId, receive: 1 });
/**
 * Reads only the first page. Tab 1 also has the cards that the user has given away; used up ones
 * are in tab 2.
 */
const cards = async (who: Person, status = 1): Promise<MallCard[]> =>
  (await who.askMall(cardList, { status, page: 1 })).list;

test('of twenty users who take a card at once one gets it, and the giver sees that', async () => {
  const cardId = giveCard(me.id, TEA);
  // A new tea card has five uses. With four, the check of `surplus_number` below shows that the
  // receiver gets what is left and not a full card.
  run('UPDATE mall_cards_held SET uses = 4 WHERE id = ?', cardId);
  const friends = Array.from({ length: 20 }, next);
  // Opening the card doesn't take it.
  for (const friend of friends)
    expect(await friend.askMall(givenCard, { cardId })).toMatchObject({ type: 'give', is_may_use: 0 });
  const answers = await Promise.all(friends.map((friend) => take(cardId, friend)));
  // Everyone but the winner gets the refusal as a string, so the winner is the one with a
  // different answer. The count of 19 then proves that there is just one.
  const winner = friends[answers.findIndex((answer) => answer !== '该卡券已被领取')]!;
  expect(answers.filter((answer) => answer === '该卡券已被领取')).toHaveLength(19);

  const [mine] = await cards(me);
  expect(mine).toMatchObject({ id: cardId, receive_id: winner.id, is_may_use: 0, is_allow_send: 0 });
  // The number in the user center leaves out cards given away, though the list still shows them.
  expect((await me.askMall(mallUser, undefined)).card).toBe(0);
  expect(await me.askMall(cardCode, { cardId })).toBe('该卡券已被领取');

  // A repeated request, as after a lost answer, gets the same card.
  const again = await often(() => take(cardId, winner));
  const [theirs, ...more] = await cards(winner);
  expect(more).toEqual([]);
  expect(again).toEqual(Array(20).fill({ ...theirs, type: 'own', reason: '' }));
  // The end of validity is the giver's, so passing a card on doesn't prolong it.
  expect(theirs).toMatchObject({ surplus_number: 4, end_time: mine!.end_time, receive_id: 0, is_may_use: 1 });
  // The card has a new id, so that others with the old link can't take it from its new holder.
  expect(theirs!.id).not.toBe(cardId);
  // A received card can be given on, here even back to its first holder, by its new id.
  expect(await take(theirs!.id, me)).toMatchObject({ type: 'own' });
});

// Each `change` gets the id of a held card and alters its row. In the last case the row becomes a
// card of another kind, which can't be given away and is refused as if it didn't exist.
test.each<[string, (card: number) => void, string]>([
  [
    'over',
    (card) => run(`UPDATE mall_cards_held SET until = '2026-01-01' WHERE id = ?`, card),
    '该卡券已过期',
  ],
  ['used up', (card) => run('UPDATE mall_cards_held SET uses = 0 WHERE id = ?', card), '该卡券已用完'],
  [
    'for its holder alone',
    (card) => run(`UPDATE mall_cards_held SET card = ${STUDY} WHERE id = ?`, card),
    '卡券不存在',
  ],
])('a card that is %s can’t be taken', async (_, change, reason) => {
  const card = giveCard(me.id, TEA);
  change(card);
  expect(await take(card, next())).toBe(reason);
});

test('only other logged-in users can take a card, and only its holder can open it', async () => {
  const cardId = giveCard(me.id, TEA);
  expect(await take(cardId, me)).toBe('这是您自己的卡券');
  expect(await askMall(givenCard, { cardId })).toMatchObject({ type: 'give' });
  expect(await askMall(givenCard, { cardId, receive: 1 })).toBe('请先登录');
  const other = next();
  for (const call of [cardDetail, cardCode])
    for (const id of [cardId, cardId + 1, 1, 0, -1, 1e300, 'x', '', me.id])
      expect(await other.askMall(call as typeof cardDetail, { cardId: id })).toBe('卡券不存在');
  expect((await me.askMall(cardDetail, { cardId })).card).toMatchObject({ id: cardId, is_allow_send: 1 });
});

test('when two accounts become one, a card given from one to the other shows once', async () => {
  const friend = next();
  const [{ id }, other] = [await take(giveCard(me.id, TEA), friend), giveCard(me.id, BAKING)];
  await take(other, next());
  mergeAccounts(me.id, friend.id);
  // The friend now has both sides of the first gift, and only the usable card is listed, not the
  // record of giving it. The second card went to a third person, so its record stays.
  expect((await cards(friend)).map((card) => [card.id, Boolean(card.receive_id)])).toEqual([
    [id, false],
    [other, true],
  ]);
});

test('cards that came with goods are taken back with them; one that was given away stays, and its giver is charged', async () => {
  const coat = stock('羊羔绒短外套', 239_00);
  run(
    `UPDATE mall_goods SET award = json_set(award, '$.cards', json_array(?, ?)) WHERE id = ?`,
    TEA,
    LAUNDRY,
    coat.goods,
  );
  const buyer = await newBuyer();
  const { goods } = await buyer.askMall(goodsDetail, { id: coat.goods });
  expect(goods.goods_marketing_award.card).toEqual([
    expect.stringContaining('奶茶'),
    expect.stringContaining('干洗'),
  ]);
  // A tea card that didn't come with the goods: cancelling the order must leave it alone.
  const other = giveCard(buyer.id, TEA);
  // Read before the purchase, so that after the refund only the charge for the card given away is
  // missing.
  const before = mallMoney.balance(buyer.id);

  const payment = await buyer.order([buyer.shop(coat, 2)]);
  await buyer.pay(payment);
  expect((await buyer.result(payment)).card_list).toMatchObject([
    { name: expect.stringContaining('奶茶'), pic_url: expect.stringContaining('tea') },
    { name: expect.stringContaining('干洗') },
  ]);
  const held = await cards(buyer);
  // The earlier card and one of each kind from the order: two coats don't bring double cards.
  expect(held).toHaveLength(3);
  const friend = next();
  // Two tea cards are held now, so the name alone could find the one that isn't from the order.
  const tea = held.find(({ id, name }) => id !== other && name.includes('奶茶'))!;
  const { id } = await take(tea.id, friend);
  // Two of the five teas are drunk. The giver is still charged for all five, 5 × 1800 = 9000
  // cents, as the friend keeps the other three.
  run('UPDATE mall_cards_held SET uses = uses - 2 WHERE id = ?', id);

  await buyer.askMall(requestCancel, { id: buyer.last(), ...unwanted });
  officeWorks();
  expect(await cards(friend)).toMatchObject([{ id, surplus_number: 3, is_may_use: 1 }]);
  // The laundry card is gone. What remains is the card from before and the record of the tea card
  // that was given away.
  expect((await cards(buyer)).map(({ id }) => id).sort()).toEqual([other, tea.id].sort());
  // The friend's card is worth five teas at 18 yuan.
  expect(mallMoney.balance(buyer.id)).toBe(before - 90_00);
});

test('the tabs list all their cards, in pages', async () => {
  const given = Array.from({ length: 13 }, () => giveCard(me.id, BAKING));
  // One of the 13 is used up and moves to tab 2, which leaves 12 for tab 1: pages of 10, 2 and 0
  // cards.
  run('UPDATE mall_cards_held SET uses = 0 WHERE id = ?', given[0]!);
  const pages = await Promise.all(
    [1, 2, 3].map((page) => me.askMall(cardList, { status: 1, page, size: 10 })),
  );
  expect(pages.map(({ list, pagination }) => [list.length, pagination.page_count])).toEqual([
    [10, 2],
    [2, 2],
    [0, 2],
  ]);
  // The pages have 12 entries in total, so 12 different ids mean that no card is repeated or left
  // out between pages.
  expect(new Set(pages.flatMap(({ list }) => list.map((card: MallCard) => card.id)))).toEqual(
    new Set(given.slice(1)),
  );
  expect((await cards(me, 2)).map(({ id }) => id)).toEqual([given[0]]);
  expect(await me.askMall(cardList, { status: 4, page: 1 })).toBe('没有这类卡券');
});
