import { join } from './plugins';
import { randomInt } from 'node:crypto';
import { insert, row, run, table } from '../base/database';
import { timeChange } from '@/resources/base/format';
import type { CardOffer } from '@/resources/mall/card';

interface CardRow {
  id: number;
  name: string;
  picture: string;
  /** How often it can be used, and for how many days. */
  uses: number;
  days: number;
  description: string;
  sendable: 0 | 1;
}

table(
  `CREATE TABLE mall_cards (
    id INTEGER PRIMARY KEY, name TEXT NOT NULL, picture TEXT NOT NULL, uses INTEGER NOT NULL, days INTEGER NOT NULL,
    description TEXT NOT NULL, sendable INTEGER NOT NULL
  );
  CREATE TABLE mall_cards_held (
    id INTEGER PRIMARY KEY, card INTEGER NOT NULL REFERENCES mall_cards, account INTEGER NOT NULL REFERENCES accounts,
    uses INTEGER NOT NULL, until TEXT NOT NULL, cause TEXT NOT NULL, given_to INTEGER REFERENCES accounts
  );
  CREATE INDEX mall_cards_of ON mall_cards_held (account);`,
  () => {
    const add = (name: string, picture: string, uses: number, description: string, sendable: 0 | 1 = 1) =>
      insert('mall_cards', {
        ...{ name, picture: `/images/mall/cards/${picture}.png`, uses, days: 90, description, sendable },
      });
    add('街角奶茶兑换卡，任选一杯加一个可颂', 'tea', 5, '到店出示二维码，每次兑换一杯奶茶和一个可颂。');
  },
);

join({ menu: () => [{ name: '我的卡券', picture: 'card', page: '/pages/card/index/index', place: 20 }] });

/** Somebody holds one more from now on; `cause` is what it was given for. */
export function giveCard(account: number, card: number, cause = '') {
  const { uses, days } = row<CardRow>('SELECT * FROM mall_cards WHERE id = ?', card)!;
  const until = timeChange(Date.now() + days * 86_400_000);
  // Others can't guess it, since whoever knows the number may take the card.
  return insert('mall_cards_held', {
    id: randomInt(2 ** 47, 2 ** 48 - 1),
    card,
    account,
    uses,
    until,
    cause,
  });
}

/** What was given for something that has come to nothing can be used no more. */
export const takeCards = (cause: string, kinds: number[]) =>
  run(
    `UPDATE mall_cards_held SET until = '' WHERE cause = ? AND card IN (SELECT value FROM json_each(?))`,
    ...[cause, JSON.stringify(kinds)],
  );

/** How many somebody holds that can still be used. */
export const cardsHeld = (account: number) =>
  row<{ count: number }>(
    `SELECT count(*) AS count FROM mall_cards_held
     WHERE account = ? AND until > ? AND uses > 0 AND given_to IS NULL`,
    ...[account, timeChange(Date.now())],
  )!.count;

/** A card as what comes with something shows it. */
export function cardOffer(id: number): CardOffer {
  const card = row<CardRow>('SELECT * FROM mall_cards WHERE id = ?', id)!;
  return {
    ...{ pic_url: card.picture, name: card.name, number: card.uses, description: card.description },
    ...{ expire_type: 1, expire_day: card.days, begin_time: '', end_time: '' },
  };
}
