import * as v from 'valibot';
import {
  findGoods,
  goodsOf as goodsById,
  pageOfGoods,
  shownGoods,
  type GoodsWithStock,
} from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { changeCart } from '../orders/cart';
import { soldInSale } from '../refundRecords';
import { sumOf } from '../orderRecords';
import { ALL_DISCOUNTS, type SaleData, type Sale, type Wanted } from '../sale';
import type { AccountRow } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, rows, table, transaction } from '../../base/database';
import type { PageAsked } from '@/resources/base/call';
import type { GoodsDetail, MallGoods } from '@/resources/mall/goods/goods';

/**
 * Shared by the hourly sale (miaosha.ts) and the daily one (flashSale.ts). Their time is divided into rounds, the hours
 * or days. In each round some goods cost less, and a limited number of pieces is sold. The table mall_rounds is the
 * programme: it has the goods of each round (`turn`). After the last round the programme begins again.
 */
table(`CREATE TABLE mall_rounds (
  id INTEGER PRIMARY KEY, sign TEXT NOT NULL, turn INTEGER NOT NULL, goods INTEGER NOT NULL REFERENCES mall_goods,
  attr INTEGER NOT NULL REFERENCES mall_attrs, terms TEXT NOT NULL, pieces INTEGER NOT NULL, gone INTEGER NOT NULL,
  most INTEGER NOT NULL, UNIQUE (sign, turn, attr)
);
CREATE INDEX mall_rounds_of ON mall_rounds (goods, sign, turn);`);

/** A kind of goods in a round, with its terms. */
interface Part {
  attr: number;
  /** The terms of its sale as JSON, such as the discount. */
  terms: string;
  /** The pieces for sale, of which `gone` count as sold from the start. */
  pieces: number;
  gone: number;
  /** The limit for one buyer. */
  most: number;
}

/**
 * Goods that can be in a round, best-selling first: the mall's own, with a fixed price, on sale already (`sellAt`), and
 * sold in single pieces (`least`).
 */
export const shelfForRounds = () =>
  findGoods(
    `mch = 0 AND type = 'goods' AND negotiable = 0 AND onShelf = 1 AND sellAt = 0 AND least < 2
     ORDER BY sold DESC, id`,
  ).filter(({ stock }) => stock);

/**
 * Adds goods to a round of the programme. Some pieces of each count as sold from the start: nearly all of the third
 * goods, and all of the fifth, so that pages have examples of both. `terms` answers the terms for a kind, by its index
 * among the goods' kinds.
 */
export const planRound = (
  sign: string,
  turn: number,
  goodsOfRound: GoodsWithStock[],
  terms: (goods: GoodsWithStock, kindIndex: number) => object = () => ({}),
) =>
  goodsOfRound.forEach((goods, index) =>
    rows<{ id: number; stock: number }>(
      'SELECT id, stock FROM mall_attrs WHERE goods = ? AND gone IS NULL ORDER BY stock = 0, id',
      goods.id,
    ).forEach(({ id, stock }, kindIndex) => {
      const gone = kindIndex ? (goods.id + kindIndex) % 4 : 8 + ((goods.id * 7 + turn * 3) % 30);
      // The pieces of this kind that can still be bought. The third goods have two, both of the first kind. The fifth
      // have none, and all others 8 or more of each kind.
      const leftOfThird = kindIndex ? 0 : 2;
      const left =
        [undefined, undefined, leftOfThird, undefined, 0][index] ?? 8 + ((index * 5 + kindIndex * 3) % 12);
      insert('mall_rounds', {
        sign,
        turn,
        goods: goods.id,
        attr: id,
        terms: JSON.stringify(terms(goods, kindIndex)),
        pieces: gone + Math.min(stock, left),
        gone,
        most: goods.most || 5,
      });
    }),
  );

export interface Round {
  /** When the round begins. Order and cart lines name the round by this time. */
  start: number;
  end: number;
  /** Its place in the programme. */
  turn: number;
}

/** Some goods as their page shows them in a sale with rounds. */
interface Page {
  /** Missing if the goods aren't in the sale any more. */
  round?: Round;
  detail: GoodsDetail;
  /** 'coming': the round of these goods hasn't begun yet. */
  state: 'coming' | 'runs' | 'over';
  /** The seconds until `state` changes; 0 if the sale is over. */
  seconds: number;
}

/** The rules in which the hourly and the daily sale differ. */
interface RoundRules {
  sign: string;
  /** The number of rounds in the programme. */
  turns: number;
  /** The round at a time, which is in milliseconds since 1970. */
  at(time: number): Round;
  /** The price of a piece in cents, from its usual price and the `terms` of its `Part`. */
  price(usual: number, terms: string): number;
}

/** One function for each sale with rounds: it answers some goods as they are in the sale's current round. */
const runningSales: ((goods: GoodsWithStock) => MallGoods & Round)[] = [];

/** Some goods as the cheapest sale with rounds has them now; undefined if none sells them for less than usual. */
export const cheapestNow = (goods: GoodsWithStock) =>
  runningSales
    .map((shown) => shown(goods))
    .filter(({ goods_stock, price, original_price }) => goods_stock && Number(price) < Number(original_price))
    .sort((one, other) => Number(one.price) - Number(other.price))[0];

/** Creates a sale in rounds, with the functions that its pages need. */
export function inRounds({ sign, turns, at, price }: RoundRules) {
  const now = () => at(Date.now());
  const isOver = ({ end }: Round) => end <= Date.now();
  /** The data by which a line names its round. */
  const ownOf = ({ start: round }: Round): SaleData => ({ round });

  /** The current round and those that follow: as many as the programme has, so that each of its turns comes once. */
  function roundsFromNow() {
    const rounds = [now()];
    while (rounds.length < turns) rounds.push(at(rounds.at(-1)!.end));
    return rounds;
  }

  /**
   * The parts of the programme that meet an SQL condition. Deleted kinds are left out, and those that the discount
   * would make free.
   */
  const partsWhere = (where: string, ...values: number[]) =>
    rows<Part & { turn: number; goods: number; usual: number }>(
      `SELECT mall_rounds.*, price AS usual FROM mall_rounds JOIN mall_attrs ON mall_attrs.id = attr
       WHERE sign = ? AND mall_attrs.gone IS NULL AND ${where} ORDER BY mall_rounds.id`,
      sign,
      ...values,
    ).filter(({ usual, terms }) => price(usual, terms) > 0);

  /** The current or next round that has these goods. */
  function nextOf(goods: number) {
    const turnsWithGoods = partsWhere('mall_rounds.goods = ?', goods).map(({ turn }) => turn);
    return turnsWithGoods.length
      ? roundsFromNow().find(({ turn }) => turnsWithGoods.includes(turn))
      : undefined;
  }

  const partsOf = ({ turn }: Round, goods: number): Part[] =>
    partsWhere('turn = ? AND mall_rounds.goods = ?', turn, goods);

  /** The round of a line in a cart or an order. Pages have no line yet, and get the next round with the goods. */
  const roundOf = ({ id }: Pick<GoodsWithStock, 'id'>, own: SaleData) =>
    own.round === undefined ? nextOf(id) : at(Number(own.round));

  function offerFor({ goods, attr, num, usual, own }: Wanted, user?: AccountRow) {
    const round = roundOf(goods, own);
    const part = round && !isOver(round) && partsOf(round, goods.id).find((one) => one.attr === attr);
    if (!part) return;
    const sold = soldInSale(sign, ownOf(round), goods.id);
    const bought = user ? sumOf([...soldInSale(sign, ownOf(round), goods.id, user.id).values()], Number) : 0;
    return {
      cents: price(usual, part.terms) * num,
      left: Math.max(0, part.pieces - part.gone - (sold.get(attr) ?? 0)),
      limit: { most: part.most, rest: Math.max(0, part.most - bought) },
      ...(round.start > Date.now() && { begins: new Date(round.start) }),
      ends: new Date(round.end),
    };
  }

  const sale: Sale = {
    sign,
    allowedDiscounts: { ...ALL_DISCOUNTS, card: false },
    // The limit for one buyer is that of the round, not the usual one of the goods.
    replaces: ['most'],
    // Goods that are bought directly, not from the cart, are sold in the current round, whatever the page has sent.
    own: v.pipe(
      v.unknown(),
      v.transform(() => ownOf(now())),
    ),
    offer: (wanted, { user }) => wanted.map((one) => offerFor(one, user)),
    reserve({ lines }) {
      // `offer` checks each line alone, but an order can have two lines of the same kind. By now the lines of this
      // order are stored, so that `soldInSale` counts all of them.
      for (const { goods, attr, own } of lines) {
        const part = partsOf(roundOf(goods, own)!, goods.id).find((one) => one.attr === attr.id)!;
        if (part.gone + soldInSale(sign, own, goods.id).get(attr.id)! > part.pieces)
          throw new Refusal(`${goods.name}：库存不足`);
      }
    },
  };

  runningSales.push((goods) => {
    const round = now();
    return { ...shownGoods([goods], undefined, sign, { own: ownOf(round) })[0]!, ...round };
  });

  return {
    sale,
    now,
    roundsFromNow,
    nextOf,
    partsOf,
    ownOf,

    /** A page of the goods of a round, in the order of the programme. */
    goodsOf: ({ turn }: Round, asked: PageAsked) =>
      pageOfGoods(
        asked,
        `onShelf = 1 AND id IN (${partsWhere('turn = ?', turn)
          .map(({ goods }) => goods)
          .join()})
         ORDER BY (SELECT min(id) FROM mall_rounds WHERE sign = ? AND turn = ? AND goods = mall_goods.id)`,
        sign,
        turn,
      ),

    /** The number of pieces of some goods that are sold in a round. */
    soldIn: (round: Round, goods: number) =>
      sumOf(partsOf(round, goods), ({ gone }) => gone) +
      sumOf([...soldInSale(sign, ownOf(round), goods).values()], Number),

    /** The page of some goods in the current round, or in their next one. */
    pageOf(id: number, user?: AccountRow): Page {
      const { stock, onShelf } = goodsById(id);
      const round = onShelf ? nextOf(id) : undefined;
      const detail = goodsPageOf(id, user, { sign, ...(round && { own: ownOf(round) }) });
      // Outside of the sale the page shows the shop's stock, so that the goods don't look sold out.
      if (!round)
        return { detail: { ...detail, goods_stock: stock, goods_num: stock }, state: 'over', seconds: 0 };
      const state = round.start > Date.now() ? 'coming' : 'runs';
      const nextChange = state === 'coming' ? round.start : round.end;
      return { round, detail, state, seconds: Math.ceil((nextChange - Date.now()) / 1000) };
    },

    /** Adds pieces to the cart, for the round that they are in. */
    putIntoCart(user: AccountRow, round: Round | undefined, goods_id: number, attr: number, num: number) {
      if (!round || !partsOf(round, goods_id).length)
        throw new Refusal(nextOf(goods_id) ? '活动未开始' : '活动已结束');
      const inSale = { sign, own: JSON.stringify(ownOf(round)) };
      transaction(() => changeCart(user, { goods_id, attr }, (before) => before + num, inSale));
      return '加入购物车成功';
    },
  };
}
