import * as v from 'valibot';
import { clerksAt, isClerk, refuseStranger, storesServedBy } from '../orders/clerks';
import { codeFor } from '../scene';
import { giveCard, heldCards, newNumber, overBecause, ownCard, shownCard, type Held } from '../people/card';
import * as seeds from '../seeds/cards';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { id, maybe, paging, text, whole } from '../../base/shapes';
import { daysAgo } from '../../base/days';
import type { Call } from '@/resources/base/call';
import { minuteText, timeChange } from '@/resources/base/format';
import { CODE_LIVES, cardCode, type MallCard } from '@/resources/mall/people/card';
import type { Handover } from '@/resources/mall/counter/clerk';
import {
  BETWEEN_USES,
  cardToUse,
  clerkCard,
  clerkCards,
  writeOffCard,
  type ClerkCard,
} from '@/resources/mall/counter/clerkCard';

/**
 * Uses that clerks take off the cards which people hold. A card is good at the stores that it names, else at all of the
 * mall's own.
 */
table(
  `CREATE TABLE mall_card_stores (
    card INTEGER NOT NULL REFERENCES mall_cards, store INTEGER NOT NULL REFERENCES mall_stores,
    PRIMARY KEY (card, store)
  );
  CREATE TABLE mall_card_codes (
    id INTEGER PRIMARY KEY, held INTEGER NOT NULL REFERENCES mall_cards_held, until TEXT NOT NULL,
    used INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE mall_card_uses (
    id INTEGER PRIMARY KEY, held INTEGER NOT NULL REFERENCES mall_cards_held, number INTEGER NOT NULL,
    store INTEGER NOT NULL REFERENCES mall_stores, clerk INTEGER NOT NULL REFERENCES accounts, at TEXT NOT NULL
  );
  CREATE INDEX mall_card_uses_of ON mall_card_uses (held);
  CREATE INDEX mall_card_uses_at ON mall_card_uses (store, at);`,
  seed,
);

const now = () => timeChange(Date.now());

type Store = Pick<ReturnType<typeof storesServedBy>[number], 'id' | 'mch'>;

const kindsAt = ({ id, mch }: Store) =>
  rows<{ id: number }>(
    `SELECT id FROM mall_cards WHERE id IN (SELECT card FROM mall_card_stores WHERE store = ?)
     OR (? = 0 AND id NOT IN (SELECT card FROM mall_card_stores))`,
    id,
    mch,
  ).map((card) => card.id);

/** Where somebody stands who can take uses off a card. */
const counterFor = (user: AccountRow, { card }: Held) =>
  storesServedBy(user).find((store) => kindsAt(store).includes(card));

function takeOff(held: number, number: number, store: number, clerk: number, at = now()) {
  run('UPDATE mall_cards_held SET uses = uses - ? WHERE id = ?', number, held);
  insert('mall_card_uses', { held, number, store, clerk, at });
}

/** All uses of a card, also from before it was given away, the latest first. */
const usesOf = (held: number) =>
  rows<Handover>(
    `WITH RECURSIVE same (id) AS (
       VALUES (?) UNION ALL SELECT before.id FROM mall_cards_held AS before JOIN same ON given_as = same.id
     )
     SELECT uses.id, clerks.name AS clerk_name, mall_stores.name AS store_name, at AS created_at, '' AS remark, number
     FROM same JOIN mall_card_uses AS uses ON held = same.id JOIN mall_stores ON mall_stores.id = store
       JOIN accounts AS clerks ON clerks.id = clerk ORDER BY uses.id DESC`,
    held,
  );

function seenBy(user: AccountRow, held: Held): ClerkCard {
  const { at_counter, name, picture, description, uses, all_uses, since, until, status, given_to } = held;
  const isTaken = Boolean(counterFor(user, held));
  const holder = isTaken && row<AccountRow>('SELECT * FROM accounts WHERE id = ?', held.account);
  return {
    id: at_counter,
    name,
    card_name: name,
    pic_url: picture,
    content: description,
    start_time: minuteText(since),
    end_time: minuteText(until),
    created_at: minuteText(since),
    number: all_uses,
    use_number: all_uses - uses,
    is_use: status === 1 ? 0 : 1,
    receive_id: given_to ?? 0,
    is_store_permission: isTaken ? 1 : 0,
    clerk_number: 0,
    ...(holder ? { nickname: holder.name, mobile: holder.phone ?? '' } : { nickname: '', mobile: '' }),
    remark_name: '',
    platform_icon: '',
    clerk_history: isTaken ? usesOf(held.id) : [],
  };
}

function refuseOthers(user: AccountRow) {
  if (!isClerk(user)) refuseStranger(user, null);
}

function cardAtCounter(user: AccountRow, number: number) {
  refuseOthers(user);
  const held = row<Held>(`SELECT * FROM ${heldCards} WHERE at_counter = ?`, now(), number);
  if (!held) throw new Refusal('卡券不存在', 404);
  return held;
}

const search = v.object({ type: whole('没有这类卡券', 0, 1), keyword: text(50), ...paging });

answer(clerkCards, search, ({ asked: { type, keyword, page, size }, user }) => {
  refuseOthers(user);
  const { list, pagination } = mallPageOfRows<Held>(
    { page, size },
    `SELECT held.* FROM ${heldCards} AS held JOIN accounts ON accounts.id = account
     WHERE card IN (SELECT value FROM json_each(?)) AND (status = 1 AND given_to IS NULL) = ?
       AND (instr(held.name, ?) OR instr(accounts.name, ?) OR instr(coalesce(phone, ''), ?))
     ORDER BY (SELECT max(id) FROM mall_card_uses WHERE held = held.id) DESC, since DESC, held.id`,
    now(),
    JSON.stringify(storesServedBy(user).flatMap(kindsAt)),
    Number(!type),
    keyword,
    keyword,
    keyword,
  );
  return { list: list.map((held) => seenBy(user, held)), pagination };
});

answer(clerkCard, v.object({ cardId: id() }), ({ asked, user }) => ({
  card: seenBy(user, cardAtCounter(user, asked.cardId)),
}));

answer(cardCode, v.object({ cardId: id() }), ({ asked, user, root }) => {
  const held = ownCard(user, asked.cardId);
  const why = overBecause(held);
  if (why) throw new Refusal(why);
  const until = timeChange(Date.now() + CODE_LIVES);
  run('DELETE FROM mall_card_codes WHERE until < ?', now());
  const qr_code_id = insert('mall_card_codes', { id: newNumber(), held: held.id, until });
  const data = { cardId: held.at_counter, qr_code_id };
  return { file_path: codeFor(root, { path: 'pages/card/clerk/clerk', data }, until), until };
});

/** What is said in place of a code where a clerk has found the card in the list. */
const NO_CODE = -1;
const isGood = 'id = ? AND held = ? AND used = 0 AND until > ?';

// Its holder reads a card by one number, the counter by the other.
const oneCard = cardToUse as Call<
  { cardId: number | string; qr_code_id?: number | string },
  { card: ClerkCard | MallCard }
>;
answer(
  oneCard,
  v.object({ cardId: id(), qr_code_id: maybe(id()) }),
  ({ asked: { cardId, qr_code_id: code }, user }) => {
    if (!code) return { card: shownCard(ownCard(user, cardId)) };
    const held = cardAtCounter(user, cardId);
    const card = seenBy(user, held);
    // One that is over counts as used.
    const isOver =
      code !== NO_CODE && !row(`SELECT 1 FROM mall_card_codes WHERE ${isGood}`, code, held.id, now());
    return { card: { ...card, name: card.nickname, clerk_number: Number(isOver) } };
  },
);

const using = v.object({ cardId: id(), qr_code_id: id(), use_number: whole('核销次数须是大于0的整数', 1) });
answer(writeOffCard, using, ({ asked: { cardId, qr_code_id: code, use_number }, user }) =>
  transaction(() => {
    const held = cardAtCounter(user, cardId);
    const store = counterFor(user, held);
    if (!store) throw new Refusal('无该门店核销权限', 403);
    if (code === NO_CODE) {
      const since = timeChange(Date.now() - BETWEEN_USES);
      if (row('SELECT 1 FROM mall_card_uses WHERE held = ? AND at > ?', held.id, since))
        throw new Refusal('该卡券刚刚核销过，请核对剩余次数');
    } else if (!run(`UPDATE mall_card_codes SET used = 1 WHERE ${isGood}`, code, held.id, now()).changes)
      throw new Refusal('核销码已失效，请顾客重新打开二维码');
    const why = overBecause(held);
    if (why) throw new Refusal(why);
    const surplus_number = held.uses - use_number;
    if (surplus_number < 0) throw new Refusal(`该卡券只剩${held.uses}次，不能核销${use_number}次`);
    takeOff(held.id, use_number, store.id, user.id);
    return { msg: `核销成功，剩余${surplus_number}次`, is_clerk: 1, surplus_number };
  }),
);

/** What neighbours hold, and what each clerk has taken off it today and some days ago. */
function seed() {
  for (const [card, { store }] of Object.entries(seeds.cards))
    if (store)
      run('INSERT INTO mall_card_stores SELECT ?, id FROM mall_stores WHERE name = ?', Number(card), store);

  const stores = rows<Store>('SELECT id, mch FROM mall_stores WHERE captain IS NULL ORDER BY id');
  run(
    `INSERT INTO mall_card_uses (held, number, store, clerk, at)
     SELECT id, all_uses - uses, ?, ?, since FROM ${heldCards} WHERE uses < all_uses`,
    stores[0]!.id,
    accountByPhone(demo.clerk)!.id,
    now(),
  );

  const holders = rows<{ id: number }>(
    'SELECT id FROM accounts WHERE phone IS NULL AND headerimg IS NOT NULL ORDER BY id LIMIT 20',
  );
  let given = 0;
  for (const store of stores) {
    // There is one kind of those that only twelve people can have.
    const kinds = kindsAt(store).filter((card) => !seeds.cards[card]!.count);
    for (const { id: by } of kinds.length ? clerksAt(store.id) : [])
      for (const days of [undefined, 3, 0]) {
        const card = kinds[given % kinds.length]!;
        const held = giveCard(holders[given++ % holders.length]!.id, card);
        run(`UPDATE mall_cards_held SET until = datetime(until, '-4 days') WHERE id = ?`, held);
        if (days === undefined) continue;
        const at = daysAgo(days);
        takeOff(held, days ? seeds.cards[card]!.uses : 1, store.id, by, at);
      }
  }
}
