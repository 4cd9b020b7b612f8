import * as v from 'valibot';
import { clerksAt, isClerk, refuseUnlessClerk, storesServedBy } from '../orders/clerks';
import { codeFor } from '../scene';
import {
  giveCard,
  HELD_CARDS_SQL,
  unguessableNumber,
  whyUnusable,
  ownCard,
  shownCard,
  type HeldCard,
} from '../people/card';
import * as seeds from '../seeds/cards';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { id, maybe, paging, text, whole } from '../../base/shapes';
import { daysAgo } from '../../base/days';
import { IS_NEIGHBOUR_SQL } from '../../community/neighbourSeeds';
import type { Call } from '@/resources/base/call';
import { minuteText, timeChange } from '@/resources/base/format';
import { CARD_CODE_TTL, cardCode, type MallCard } from '@/resources/mall/people/card';
import type { Handover } from '@/resources/mall/counter/clerk';
import {
  MIN_TIME_BETWEEN_USES,
  cardToUse,
  clerkCard,
  clerkCards,
  redeemCard,
  type ClerkCard,
} from '@/resources/mall/counter/clerkCard';

/**
 * Uses of voucher cards, which clerks confirm at the counter. In these tables `card` is a kind of cards, and `held` one
 * card that a user has.
 *
 * - `mall_card_stores`: the stores that accept a kind of cards. A kind without any is accepted by all stores of the
 *   mall itself.
 * - `mall_card_codes`: the codes that users show at the counter. `used` 1: a clerk has confirmed a use with the code,
 *   so that it can't be used again.
 * - `mall_card_uses`: the confirmed uses. `number` is how many uses were taken off the card at once.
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

/** The ids of the kinds of cards that a store accepts. */
const cardKindsAt = ({ id, mch }: Store) =>
  rows<{ id: number }>(
    `SELECT id FROM mall_cards WHERE id IN (SELECT card FROM mall_card_stores WHERE store = ?)
     OR (? = 0 AND id NOT IN (SELECT card FROM mall_card_stores))`,
    id,
    mch,
  ).map((card) => card.id);

/**
 * The store at which a clerk redeems a card: the one where the clerk is now if it accepts the card, else another one of
 * the clerk's stores. Undefined if none accepts it.
 */
const counterFor = (user: AccountRow, { card }: HeldCard) =>
  storesServedBy(user).find((store) => cardKindsAt(store).includes(card));

/** Takes `number` uses off a card. */
function recordUse(heldId: number, number: number, store: number, clerk: number, at = now()) {
  run('UPDATE mall_cards_held SET uses = uses - ? WHERE id = ?', number, heldId);
  insert('mall_card_uses', { held: heldId, number, store, clerk, at });
}

/**
 * All uses of a card, the latest first. A card gets a new id when it is given away (`given_as`): uses under its earlier
 * ids are included.
 */
const usesOf = (heldId: number) =>
  rows<Handover>(
    `WITH RECURSIVE same (id) AS (
       VALUES (?) UNION ALL SELECT before.id FROM mall_cards_held AS before JOIN same ON given_as = same.id
     )
     SELECT uses.id, clerks.name AS clerk_name, mall_stores.name AS store_name, at AS created_at, '' AS remark, number
     FROM same JOIN mall_card_uses AS uses ON held = same.id JOIN mall_stores ON mall_stores.id = store
       JOIN accounts AS clerks ON clerks.id = clerk ORDER BY uses.id DESC`,
    heldId,
  );

/** A card as clerks see it. They only learn who has the card if one of their stores accepts it. */
function cardForClerk(user: AccountRow, held: HeldCard): ClerkCard {
  // `uses` are those that are left, `all_uses` those that the card had at first.
  const { at_counter, name, picture, description, uses, all_uses, since, until, status, given_to } = held;
  const isAccepted = Boolean(counterFor(user, held));
  const holder = isAccepted && row<AccountRow>('SELECT * FROM accounts WHERE id = ?', held.account);
  return {
    // Not the card's real id: anybody who knows that can take the card.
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
    // `status` 1: the card can be used. `is_use` 1: it can't.
    is_use: status === 1 ? 0 : 1,
    receive_id: given_to ?? 0,
    is_store_permission: isAccepted ? 1 : 0,
    // How often the scanned code was used; here there is no code.
    clerk_number: 0,
    ...(holder ? { nickname: holder.name, mobile: holder.phone ?? '' } : { nickname: '', mobile: '' }),
    remark_name: '',
    platform_icon: '',
    clerk_history: isAccepted ? usesOf(held.id) : [],
  };
}

/** Refuses users who aren't clerks at any store. */
function refuseNonClerks(user: AccountRow) {
  // Called for its message: with null in place of a store, `refuseUnlessClerk` refuses everybody.
  if (!isClerk(user)) refuseUnlessClerk(user, null);
}

/** The card that clerks know by the id `at_counter`; refuses users who aren't clerks. */
function cardAtCounter(user: AccountRow, at_counter: number) {
  refuseNonClerks(user);
  // The first parameter is that of `HELD_CARDS_SQL`: a card's `status` depends on the present time.
  const held = row<HeldCard>(`SELECT * FROM ${HELD_CARDS_SQL} WHERE at_counter = ?`, now(), at_counter);
  if (!held) throw new Refusal('卡券不存在', 404);
  return held;
}

// `type` 0: cards that can be used. 1: all others.
const search = v.object({ type: whole('没有这类卡券', 0, 1), keyword: text(50), ...paging });

answer(clerkCards, search, ({ asked: { type, keyword, page, size }, user }) => {
  refuseNonClerks(user);
  const { list, pagination } = mallPageOfRows<HeldCard>(
    { page, size },
    `SELECT held.* FROM ${HELD_CARDS_SQL} AS held JOIN accounts ON accounts.id = account
     WHERE card IN (SELECT value FROM json_each(?)) AND (status = 1 AND given_to IS NULL) = ?
       AND (instr(held.name, ?) OR instr(accounts.name, ?) OR instr(coalesce(phone, ''), ?))
     ORDER BY (SELECT max(id) FROM mall_card_uses WHERE held = held.id) DESC, since DESC, held.id`,
    now(),
    JSON.stringify(storesServedBy(user).flatMap(cardKindsAt)),
    Number(!type),
    keyword,
    keyword,
    keyword,
  );
  return { list: list.map((held) => cardForClerk(user, held)), pagination };
});

answer(clerkCard, v.object({ cardId: id() }), ({ asked, user }) => ({
  card: cardForClerk(user, cardAtCounter(user, asked.cardId)),
}));

answer(cardCode, v.object({ cardId: id() }), ({ asked, user, root }) => {
  const held = ownCard(user, asked.cardId);
  const why = whyUnusable(held);
  if (why) throw new Refusal(why);
  const until = timeChange(Date.now() + CARD_CODE_TTL);
  run('DELETE FROM mall_card_codes WHERE until < ?', now());
  const qr_code_id = insert('mall_card_codes', { id: unguessableNumber(), held: held.id, until });
  const data = { cardId: held.at_counter, qr_code_id };
  return { file_path: codeFor(root, { path: 'pages/card/clerk/clerk', data }, until), until };
});

/** The page sends this in place of a code if the clerk has found the card in the list. */
const NO_CODE = -1;
const VALID_CODE_SQL = 'id = ? AND held = ? AND used = 0 AND until > ?';

// Two pages send this call. Without a code, the holder asks for a card by its `id`. With one, a clerk asks for it by
// its `at_counter`, and sees the holder's name in place of the card's.
const cardDetail = cardToUse as Call<
  { cardId: number | string; qr_code_id?: number | string },
  { card: ClerkCard | MallCard }
>;
answer(
  cardDetail,
  v.object({ cardId: id(), qr_code_id: maybe(id()) }),
  ({ asked: { cardId, qr_code_id: code }, user }) => {
    if (!code) return { card: shownCard(ownCard(user, cardId)) };
    const held = cardAtCounter(user, cardId);
    const card = cardForClerk(user, held);
    // An expired code counts as used.
    const isCodeUsed =
      code !== NO_CODE && !row(`SELECT 1 FROM mall_card_codes WHERE ${VALID_CODE_SQL}`, code, held.id, now());
    return { card: { ...card, name: card.nickname, clerk_number: Number(isCodeUsed) } };
  },
);

const redeemForm = v.object({
  cardId: id(),
  qr_code_id: id(),
  use_number: whole('核销次数须是大于0的整数', 1),
});
answer(redeemCard, redeemForm, ({ asked: { cardId, qr_code_id: code, use_number }, user }) =>
  transaction(() => {
    const held = cardAtCounter(user, cardId);
    const store = counterFor(user, held);
    if (!store) throw new Refusal('无该门店核销权限', 403);
    if (code === NO_CODE) {
      // A code works only once. Without one, a second use right after the first may be the same one, confirmed twice.
      const since = timeChange(Date.now() - MIN_TIME_BETWEEN_USES);
      if (row('SELECT 1 FROM mall_card_uses WHERE held = ? AND at > ?', held.id, since))
        throw new Refusal('该卡券刚刚核销过，请核对剩余次数');
    } else if (
      !run(`UPDATE mall_card_codes SET used = 1 WHERE ${VALID_CODE_SQL}`, code, held.id, now()).changes
    )
      throw new Refusal('核销码已失效，请顾客重新打开二维码');
    const why = whyUnusable(held);
    if (why) throw new Refusal(why);
    const surplus_number = held.uses - use_number;
    if (surplus_number < 0) throw new Refusal(`该卡券只剩${held.uses}次，不能核销${use_number}次`);
    recordUse(held.id, use_number, store.id, user.id);
    return { msg: `核销成功，剩余${surplus_number}次`, is_clerk: 1, surplus_number };
  }),
);

/** Made-up cards of neighbours, and their uses today and some days ago, for each clerk. */
function seed() {
  for (const [card, { store }] of Object.entries(seeds.cards))
    if (store)
      run('INSERT INTO mall_card_stores SELECT ?, id FROM mall_stores WHERE name = ?', Number(card), store);

  // Without captains' pickup points (`captain`): cards can't be used there.
  const stores = rows<Store>('SELECT id, mch FROM mall_stores WHERE captain IS NULL ORDER BY id');
  // Some cards of the demo resident have fewer uses than at first: adds the missing uses, at the first store.
  run(
    `INSERT INTO mall_card_uses (held, number, store, clerk, at)
     SELECT id, all_uses - uses, ?, ?, since FROM ${HELD_CARDS_SQL} WHERE uses < all_uses`,
    stores[0]!.id,
    accountByPhone(demo.clerk)!.id,
    now(), // for `HELD_CARDS_SQL`
  );

  const holders = rows<{ id: number }>(
    `SELECT id FROM accounts WHERE ${IS_NEIGHBOUR_SQL} ORDER BY id LIMIT 20`,
  );
  let givenCards = 0;
  for (const store of stores) {
    // Neighbours get no kinds of which there is a limited number.
    const kinds = cardKindsAt(store).filter((card) => !seeds.cards[card]!.count);
    for (const { id: clerk } of kinds.length ? clerksAt(store.id) : [])
      // One card that wasn't used yet, one that was used up three days ago, and one that was used today.
      for (const days of [undefined, 3, 0]) {
        const card = kinds[givenCards % kinds.length]!;
        const heldId = giveCard(holders[givenCards++ % holders.length]!.id, card);
        // Moves the card's whole period back by four days, so that it was given out before its uses: the begin is
        // calculated from `until`.
        run(`UPDATE mall_cards_held SET until = datetime(until, '-4 days') WHERE id = ?`, heldId);
        if (days === undefined) continue;
        const at = daysAgo(days);
        recordUse(heldId, days ? seeds.cards[card]!.uses : 1, store.id, clerk, at);
      }
  }
}
