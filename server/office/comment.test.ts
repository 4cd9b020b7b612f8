/*
 * Sends requests to the registered handlers as the mall's administrator, a merchant or a new
 * buyer, and then reads what shoppers or the office get back. A refused request resolves to its
 * message instead of throwing, so refusals are compared as strings. Both tests work on the one
 * database opened at the start and leave their changes in it.
 */
import { beforeAll, expect, test } from 'vitest';
import './comment';
import './reward';
import '../mall/people/address';
import { newBuyer, stock } from '../../tests/mallBuyer';
import { person } from '../../tests/person';
import { demo } from '../base/accountRecords';
import { openDatabase, row, run } from '../base/database';
import { cardKinds, cardsHeld } from '../mall/people/card';
import { goodsPageOf } from '../mall/pages/goodsPage';
import { mallComments } from '@/resources/mall/goods/comment';
import { officeComments, pinComment, replyToComment, showComment } from '@/resources/office/comment';
import { cardsToGive } from '@/resources/office/reward';

beforeAll(openDatabase);

test('buyers see on the page of the goods how the office has pinned, hidden or answered a comment', async () => {
  const admin = person(demo.admin);
  const { goods, all } = row<{ goods: number; all: number }>(
    'SELECT goods, count(*) AS "all" FROM mall_comments GROUP BY goods ORDER BY 2 DESC',
  )!;
  const read = async () =>
    (await admin.askMall(mallComments, { goods_id: goods, page: 1, size: 99 })) as never;
  const before = (await read()) as { comments: { id: number }[]; comment_count: { count: number }[] };
  // Pins the last comment and hides the first, so both effects show in the order. This needs goods
  // with at least two comments, hence the choice of the goods with the most.
  const [last, first] = [before.comments.at(-1)!.id, before.comments[0]!.id];
  await admin.askMall(pinComment, { id: last, status: 1 });
  await admin.askMall(showComment, { id: first, is_show: 0 });
  await admin.askMall(replyToComment, { id: last, reply_content: '<b>谢谢</b>' });
  const now = (await read()) as typeof before;
  expect(now.comments[0]).toMatchObject({ id: last, reply_content: '<b>谢谢</b>' });
  expect(now.comments.map(({ id }) => id)).not.toContain(first);
  // A hidden comment must also leave the total, not only the list.
  expect(now.comment_count[0]).toMatchObject({ count: all - 1 });

  // All other users are refused.
  const stranger = person(demo.merchant);
  for (const [call, asked] of [
    [pinComment, { id: first, status: 1 }],
    [showComment, { id: last, is_show: 0 }],
    [officeComments, { score: 3, is_reply: 2, page: 1 }],
  ] as const)
    expect(await stranger.askMall(call as never, asked)).toBe('您没有商城管理权限');
  // The refused calls must not have changed anything either.
  expect(await read()).toEqual(now);
});

test('the last card of a kind comes with one purchase, and is then no longer announced', async () => {
  const me = await newBuyer();
  const coat = stock('羊羔绒短外套', 100_00);
  const { cards } = JSON.parse(
    row<{ award: string }>('SELECT award FROM mall_goods WHERE id = ?', coat.goods)!.award,
  ) as { cards: [number] };
  const [card] = cards;
  // Two cards come with each coat, but only one is left.
  run(
    `UPDATE mall_goods SET award = json_object('cards', json_array(?1, ?1)) WHERE id = ?2`,
    card,
    coat.goods,
  );
  // Starts at one more than the cards already held, however many other accounts have.
  run(
    'UPDATE mall_cards SET count = 1 + (SELECT count(*) FROM mall_cards_held WHERE card = ?1) WHERE id = ?1',
    card,
  );
  const left = cardKinds(card)[0]!.count;
  // If `cardKinds` reports 3 left, this takes 2 off the total, so that 1 remains.
  run('UPDATE mall_cards SET count = count - ? WHERE id = ?', left - 1, card);
  const promised = () => goodsPageOf(coat.goods).goods_marketing_award.card.length;
  expect(promised()).toBe(1);
  // The first purchase takes the last card, although the coat promises two; the second gets none.
  for (let bought = 0; bought < 2; bought++) await me.pay(await me.order([me.shop(coat, 1)]));
  expect(cardsHeld(me.id)).toBe(1);
  expect(promised()).toBe(0);
  // Unlike the goods page, the office still lists the kind, with a count of 0.
  const told = (await person(demo.admin).askMall(cardsToGive, undefined)) as {
    list: { id: number; count: number }[];
  };
  expect(told.list.find(({ id }) => id === card)).toMatchObject({ count: 0 });
});
