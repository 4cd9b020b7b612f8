import { randomInt } from 'node:crypto';
import * as v from 'valibot';
import { sumOf } from '../orderRecords';
import * as seeds from '../seeds/cards';
import { accountByPhone, demo, onAccountsMerged, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { mallPageOf } from '../../base/paging';
import { id, maybe, paging, whole } from '../../base/shapes';
import { daysAgo } from '../../base/days';
import { minuteText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import {
  cardList,
  givenCard,
  type CardOffer,
  type MallCard,
  type GivenCard,
} from '@/resources/mall/people/card';

/** A kind of voucher card: users redeem each card for a number of uses in a store, such as ten breakfasts. */
interface CardRow {
  id: number;
  name: string;
  picture: string;
  uses: number;
  /** For how many days the card is valid. */
  days: number;
  /** The worth of one use, in cents. */
  worth: number;
  description: string;
  /** 1: users can give the card to others. */
  sendable: 0 | 1;
  /** The number of cards that can be given out; -1 for no limit. */
  count: number;
}

/** A card that a user has or had. After it was given away, its former holder still sees it. */
export interface HeldCard extends Pick<CardRow, 'name' | 'picture' | 'description' | 'sendable'> {
  id: number;
  /** The number shown at the counter. It isn't the `id`, as anybody who knows the id can take the card. */
  at_counter: number;
  /** The id of its kind. */
  card: number;
  account: number;
  /** The uses left, and those at first. */
  uses: number;
  all_uses: number;
  /** When the card was first given out, and until when it is valid; `until` is empty for a card that was taken back. */
  since: string;
  until: string;
  /** The purchase or action that brought the card: "order 12". */
  cause: string;
  /** The user to whom the card was given away, and the id of that user's copy; null while the card is still here. */
  given_to: number | null;
  given_as: number | null;
  /** 1: it can be used. 2: used up. 3: expired. */
  status: NonNullable<MallCard['status']>;
}

// `mall_cards` has the kinds of cards (`CardRow`), `mall_cards_held` the cards that users got (`HeldCard`). A card that
// was given away has a row for each of its holders.
table(
  `CREATE TABLE mall_cards (
    id INTEGER PRIMARY KEY, name TEXT NOT NULL, picture TEXT NOT NULL, uses INTEGER NOT NULL, days INTEGER NOT NULL,
    worth INTEGER NOT NULL, description TEXT NOT NULL, sendable INTEGER NOT NULL, count INTEGER NOT NULL DEFAULT -1
  );
  CREATE TABLE mall_cards_held (
    id INTEGER PRIMARY KEY, card INTEGER NOT NULL REFERENCES mall_cards, account INTEGER NOT NULL REFERENCES accounts,
    at_counter INTEGER NOT NULL UNIQUE, uses INTEGER NOT NULL, until TEXT NOT NULL,
    cause TEXT NOT NULL, given_to INTEGER REFERENCES accounts, given_as INTEGER UNIQUE REFERENCES mall_cards_held
  );
  CREATE INDEX mall_cards_of ON mall_cards_held (account);
  CREATE INDEX mall_cards_out ON mall_cards_held (card);`,
  () => {
    for (const [id, { name, picture, uses, days, worth, description, own, count = -1 }] of Object.entries(
      seeds.cards,
    ))
      insert('mall_cards', {
        id: Number(id),
        name,
        picture: `/images/mall/cards/${picture}.png`,
        uses,
        days,
        worth: worth * 100,
        description,
        // An `own` card can't be given away.
        sendable: Number(!own),
        count,
      });
    const { TEA, WASH, BAKING, FLOWERS, HAIRCUT, STUDY, COURT, LAUNDRY, BREAKFAST, FRUIT } = seeds;
    const resident = accountByPhone(demo.resident)!.id;
    // Fixed numbers in place of random ones, so that tests and examples can open these cards by their address.
    const give = (card: number) => giveCard(resident, card, '', 2e14 + card, 3e14 + card);
    for (const card of [TEA, WASH, BAKING, HAIRCUT, STUDY, FRUIT]) give(card);
    giveAway(findHeld(give(FLOWERS))!, accountByPhone(demo.recycler)!.id);
    for (const card of [COURT, LAUNDRY]) run('UPDATE mall_cards_held SET uses = 0 WHERE id = ?', give(card));
    const lastWeek = daysAgo(7);
    run('UPDATE mall_cards_held SET uses = 2, until = ? WHERE id = ?', lastWeek, give(BREAKFAST));
  },
);

// When two accounts become one, a card that one had given to the other would be listed twice. So the giver's row is
// marked as taken back.
onAccountsMerged((...both) =>
  run(
    `UPDATE mall_cards_held SET until = '' WHERE account IN (?, ?) AND given_to IN (?, ?)`,
    ...both,
    ...both,
  ),
);

const now = () => timeChange(Date.now());

/** A random number that nobody can guess, for records that anybody who knows their id may open. */
export const unguessableNumber = () => randomInt(2 ** 47, 2 ** 48 - 1);

/** Gives a user a new card of the kind `card`; `cause` is the purchase or action that brought it. Answers its id. */
export function giveCard(
  account: number,
  card: number,
  cause = '',
  id = unguessableNumber(),
  at_counter = unguessableNumber(),
) {
  const { uses, days } = row<CardRow>('SELECT * FROM mall_cards WHERE id = ?', card)!;
  const until = timeChange(Date.now() + days * DAY);
  return insert('mall_cards_held', { id, at_counter, card, account, uses, until, cause });
}

/** All cards that users have or had, as a table in SQL; its parameter is the present time. */
export const HELD_CARDS_SQL = `(
  SELECT mall_cards_held.*, name, picture, description, sendable, mall_cards.uses AS all_uses,
    datetime(until, -days || ' days') AS since,
    CASE WHEN mall_cards_held.uses = 0 THEN 2 WHEN until > ? THEN 1 ELSE 3 END AS status
  FROM mall_cards_held JOIN mall_cards ON mall_cards.id = card WHERE until <> ''
)`;

const findCards = (where: string, ...values: (number | string)[]) =>
  rows<HeldCard>(`SELECT * FROM ${HELD_CARDS_SQL} WHERE ${where} ORDER BY until, id`, now(), ...values);
const findHeld = (id: number | null) => findCards('id = ?', id ?? 0)[0];

/**
 * Takes back cards that came with a purchase (`cause`), after all or some of it was refunded: otherwise buyers could
 * return the goods and keep the cards. Cards that are worth less than what is still paid for the purchase, `paid` cents,
 * stay valid. Answers the cents to be charged to the `buyer` for the cards that are worth as much or more:
 *
 * - The buyer still has the card: it becomes invalid, and the buyer is charged for the uses already spent.
 * - The buyer has given the card to another user: that user keeps it (`stays`), and the buyer is charged for all its
 *   uses.
 * - That user's card has expired: it is treated like a card of the buyer.
 * - The shop refunds by itself (`byShop`): other users keep their cards, expired or not, and the buyer isn't charged
 *   for them.
 */
export const takeBackCards = (cause: string, buyer: number, paid: number, byShop = false) =>
  sumOf(
    // `uses` are those of a new card, `left` those that this card still has. `given_to` is null for a card's present
    // holder.
    rows<{ id: number; stays: 0 | 1; uses: number; left: number; worth: number }>(
      `SELECT held.id, account <> ? AND (? OR until > ?) AS stays, mall_cards.uses, held.uses AS left, worth
       FROM mall_cards_held AS held JOIN mall_cards ON mall_cards.id = card
       WHERE cause = ? AND given_to IS NULL AND until <> '' AND mall_cards.uses * worth >= ?`,
      buyer,
      Number(byShop),
      now(),
      cause,
      paid,
    ),
    ({ id, stays, uses, left, worth }) => {
      // A card that stays loses its `cause`, so that it isn't charged again. Any other becomes invalid: its `until` is
      // empty.
      const columnToClear = stays ? 'cause' : 'until';
      run(`UPDATE mall_cards_held SET ${columnToClear} = '' WHERE id = ?`, id);
      if (stays && byShop) return 0;
      return (stays ? uses : uses - left) * worth;
    },
  );

/**
 * The cards that a user got for a cause, those still held first. Cards that the user has given away are included as the
 * user's own rows: the id of the new holder's row is secret.
 */
export const cardsFrom = (account: number, cause: string) =>
  findCards('account = ? AND cause = ?', account, cause).sort(
    (one, other) => Number(Boolean(one.given_to)) - Number(Boolean(other.given_to)),
  );

/** The number of a user's cards that can still be used. */
export const cardsHeld = (account: number) =>
  findCards('account = ? AND status = 1 AND given_to IS NULL', account).length;

/**
 * All kinds of cards, or one, with the number left to be given out. A card that was given away counts once, one that
 * was taken back doesn't.
 */
export const cardKinds = (id: number | null = null) =>
  rows<CardRow>(
    `SELECT *, iif(count < 0, -1, max(0, count - (
       SELECT count(*) FROM mall_cards_held WHERE card = mall_cards.id AND given_to IS NULL AND until <> ''
     ))) AS count FROM mall_cards WHERE id = coalesce(?, id) ORDER BY id`,
    id,
  );

/** A card as shown with the goods or the recharge that brings it. */
export function cardOffer(id: number): CardOffer {
  const card = row<CardRow>('SELECT * FROM mall_cards WHERE id = ?', id)!;
  return {
    pic_url: card.picture,
    name: card.name,
    number: card.uses,
    description: card.description,
    // 1: valid for `expire_day` days.
    expire_type: 1,
    expire_day: card.days,
    begin_time: '',
    end_time: '',
  };
}

/** Why a card can't be used or taken any more; empty if it can. */
export const whyUnusable = ({ given_to, status }: HeldCard) =>
  given_to ? '该卡券已被领取' : { 1: '', 2: '该卡券已用完', 3: '该卡券已过期' }[status];

/** A card as the app shows it. `receive_id` is the user to whom it was given away; 0 if it wasn't. */
export function shownCard(held: HeldCard): Required<MallCard> {
  const { id, name, picture, uses, until, status, description, given_to, sendable } = held;
  const isUsable = !whyUnusable(held);
  return {
    id,
    name,
    pic_url: picture,
    surplus_number: uses,
    status,
    description,
    end_time: minuteText(until),
    receive_id: given_to ?? 0,
    is_may_use: isUsable ? 1 : 0,
    is_allow_send: isUsable ? sendable : 0,
    // Empty: the app has a title and a picture for all shared cards.
    app_share_title: '',
    app_share_pic: '',
  };
}

answer(cardList, v.object({ status: whole('没有这类卡券', 1, 3), ...paging }), ({ asked, user }) => {
  const { status } = asked;
  const found = findCards('account = ? AND status = ?', user.id, status);
  // Valid cards (1) are sorted by their end, the next first; used up (2) and expired ones (3) the other way round.
  if (status > 1) found.reverse();
  return mallPageOf(found.map(shownCard), asked);
});

/** The user's own card; refuses those of other users. */
export function ownCard(user: AccountRow, id: number) {
  const held = findHeld(id);
  if (held?.account !== user.id) throw new Refusal('卡券不存在', 404);
  return held!;
}

/** A card that the user wants to give away; refuses one that can't be given away. */
export function sharedCard(id: number, user: AccountRow) {
  const card = shownCard(ownCard(user, id));
  if (!card.is_allow_send) throw new Refusal('该卡券不能转赠');
  return card;
}

/**
 * A card that its holder offers by a link, as the user or visitor who opens the link sees it. 'own': the card belongs
 * to this user. 'give': this user can take it. 'gone': nobody can take it any more.
 */
function offeredCard(held: HeldCard, user?: AccountRow): GivenCard {
  if (held.account === user?.id) return { ...shownCard(held), type: 'own', reason: '' };
  // The user has taken the card before: shows their own row of it.
  const received = held.given_to === user?.id && findHeld(held.given_as);
  if (received) return { ...shownCard(received), type: 'own', reason: '' };
  const reason = whyUnusable(held);
  return { ...shownCard(held), is_may_use: 0, type: reason ? 'gone' : 'give', reason };
}

/** Gives a card to another user, under a new id: others may know the old one. */
function giveAway(held: HeldCard, account: number) {
  const { id, card, uses, until, cause } = held;
  const given_as = insert('mall_cards_held', {
    id: unguessableNumber(),
    at_counter: unguessableNumber(),
    card,
    account,
    uses,
    until,
    cause,
  });
  run('UPDATE mall_cards_held SET given_to = ?, given_as = ? WHERE id = ?', account, given_as, id);
}

// The page behind the link to a card that its holder gives away. `receive` 1: the user takes the card; else the page
// only shows it.
const cardRequest = v.object({ cardId: id(), receive: maybe(whole('填写的内容有误', 0, 1)) });
answerAll(givenCard, cardRequest, ({ asked, user }) =>
  transaction(() => {
    const held = findHeld(asked.cardId);
    if (!held?.sendable) throw new Refusal('卡券不存在', 404);
    const card = offeredCard(held, user);
    // The user may have taken the card by a request whose answer was lost: a repeated one isn't refused.
    if (!asked.receive || (card.type === 'own' && card.id !== held.id)) return card;
    if (!user) throw new Refusal('请先登录', 401);
    if (card.type !== 'give') throw new Refusal(card.reason || '这是您自己的卡券');
    giveAway(held, user.id);
    return offeredCard(findHeld(held.id)!, user);
  }),
);
