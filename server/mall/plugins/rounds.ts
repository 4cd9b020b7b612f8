import * as v from 'valibot';
import { findGoods, goodsOf, pageOfGoods, shownGoods, type Counted } from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { changeCart } from '../orders/cart';
import { heldIn } from '../refundRecords';
import { sumOf } from '../orderRecords';
import { all, type Own, type Sale, type Wanted } from '../sale';
import type { AccountRow } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, rows, table, transaction } from '../../base/database';
import type { PageAsked } from '@/resources/base/call';
import type { GoodsDetail, MallGoods } from '@/resources/mall/goods/goods';

/**
 * Sales by the clock. Time is cut into rounds, as hours or days, each of which has some goods for less, and so many pieces
 * of them. A programme says which; once it is through it begins again.
 */
table(`CREATE TABLE mall_rounds (
  id INTEGER PRIMARY KEY, sign TEXT NOT NULL, turn INTEGER NOT NULL, goods INTEGER NOT NULL REFERENCES mall_goods,
  attr INTEGER NOT NULL REFERENCES mall_attrs, terms TEXT NOT NULL, pieces INTEGER NOT NULL, gone INTEGER NOT NULL,
  most INTEGER NOT NULL, UNIQUE (sign, turn, attr)
);
CREATE INDEX mall_rounds_of ON mall_rounds (goods, sign, turn);`);

/** A kind in a round: its `pieces`, of which some are `gone` before anybody orders, and the most for one person. */
interface Part {
  attr: number;
  /** What its sale says of it, as JSON. */
  terms: string;
  pieces: number;
  gone: number;
  most: number;
}

/** What can be in a round, the most wanted first: sent home by the mall itself, and sold piece by piece. */
export const shelfForRounds = () =>
  findGoods(
    `mch = 0 AND type = 'goods' AND negotiable = 0 AND onShelf = 1 AND sellAt = 0 AND least < 2
     ORDER BY sold DESC, id`,
  ).filter(({ stock }) => stock);

/** Puts goods into a round. Some pieces of each are gone from the start: of the third nearly all, and all of the fifth. */
export const planRound = (
  sign: string,
  turn: number,
  all: Counted[],
  terms: (goods: Counted, kind: number) => object = () => ({}),
) =>
  all.forEach((goods, at) =>
    rows<{ id: number; stock: number }>(
      'SELECT id, stock FROM mall_attrs WHERE goods = ? AND gone IS NULL ORDER BY stock = 0, id',
      goods.id,
    ).forEach(({ id, stock }, kind) => {
      const gone = kind ? (goods.id + kind) % 4 : 8 + ((goods.id * 7 + turn * 3) % 30);
      const left = [undefined, undefined, kind ? 0 : 2, undefined, 0][at] ?? 8 + ((at * 5 + kind * 3) % 12);
      insert('mall_rounds', {
        sign,
        turn,
        goods: goods.id,
        attr: id,
        terms: JSON.stringify(terms(goods, kind)),
        pieces: gone + Math.min(stock, left),
        gone,
        most: goods.most || 5,
      });
    }),
  );

export interface Round {
  /** When it begins, which is its name as well: lines carry it. */
  start: number;
  end: number;
  /** Its place in the programme. */
  turn: number;
}

interface Page {
  round?: Round;
  detail: GoodsDetail;
  state: 'coming' | 'runs' | 'over';
  /** Until that changes. */
  seconds: number;
}

interface Rounds {
  sign: string;
  /** How many the programme has. */
  turns: number;
  /** The one that some moment belongs to. */
  at(time: number): Round;
  price(usual: number, terms: string): number;
}

/** Some goods as each of these sales has them in the round that runs. */
const running: ((goods: Counted) => MallGoods & Round)[] = [];

/** The sale that asks least for some goods now, less than usual, and still has pieces. */
export const cheapestNow = (goods: Counted) =>
  running
    .map((shown) => shown(goods))
    .filter(({ goods_stock, price, original_price }) => goods_stock && Number(price) < Number(original_price))
    .sort((one, other) => Number(one.price) - Number(other.price))[0];

/** What a sale in rounds answers with. */
export function inRounds({ sign, turns, at, price }: Rounds) {
  const now = () => at(Date.now());
  const isOver = ({ end }: Round) => end <= Date.now();
  const named = ({ start: round }: Round): Own => ({ round });

  /** The one that runs, and all until the programme begins again. */
  function coming() {
    const all = [now()];
    while (all.length < turns) all.push(at(all.at(-1)!.end));
    return all;
  }

  /** What rounds have of kinds that are still there, and cost more than comes off. */
  const partsWhere = (where: string, ...values: number[]) =>
    rows<Part & { turn: number; goods: number; usual: number }>(
      `SELECT mall_rounds.*, price AS usual FROM mall_rounds JOIN mall_attrs ON mall_attrs.id = attr
       WHERE sign = ? AND mall_attrs.gone IS NULL AND ${where} ORDER BY mall_rounds.id`,
      sign,
      ...values,
    ).filter(({ usual, terms }) => price(usual, terms) > 0);

  /** The first of them that has these goods. */
  function nextOf(goods: number) {
    const found = partsWhere('mall_rounds.goods = ?', goods).map(({ turn }) => turn);
    return found.length ? coming().find(({ turn }) => found.includes(turn)) : undefined;
  }

  const partsOf = ({ turn }: Round, goods: number): Part[] =>
    partsWhere('turn = ? AND mall_rounds.goods = ?', turn, goods);

  /** Pages that name no round show the next one. */
  const roundOf = ({ id }: Pick<Counted, 'id'>, own: Own) =>
    own.round === undefined ? nextOf(id) : at(Number(own.round));

  function offerFor({ goods, attr, num, usual, own }: Wanted, user?: AccountRow) {
    const round = roundOf(goods, own);
    const part = round && !isOver(round) && partsOf(round, goods.id).find((one) => one.attr === attr);
    if (!part) return;
    const held = heldIn(sign, named(round), goods.id);
    const bought = user ? sumOf([...heldIn(sign, named(round), goods.id, user.id).values()], Number) : 0;
    return {
      cents: price(usual, part.terms) * num,
      left: Math.max(0, part.pieces - part.gone - (held.get(attr) ?? 0)),
      limit: { most: part.most, rest: Math.max(0, part.most - bought) },
      ...(round.start > Date.now() && { begins: new Date(round.start) }),
      ends: new Date(round.end),
    };
  }

  const sale: Sale = {
    sign,
    counts: { ...all, card: false },
    replaces: ['most'],
    // What is bought at once is bought in the round that runs.
    own: v.pipe(
      v.unknown(),
      v.transform(() => named(now())),
    ),
    offer: (wanted, { user }) => wanted.map((one) => offerFor(one, user)),
    uses({ lines }) {
      // An order can name the same kind twice.
      for (const { goods, attr, own } of lines) {
        const part = partsOf(roundOf(goods, own)!, goods.id).find((one) => one.attr === attr.id)!;
        if (part.gone + heldIn(sign, own, goods.id).get(attr.id)! > part.pieces)
          throw new Refusal(`${goods.name}：库存不足`);
      }
    },
  };

  running.push((goods) => {
    const round = now();
    return { ...shownGoods([goods], undefined, sign, { own: named(round) })[0]!, ...round };
  });

  return {
    sale,
    now,
    coming,
    nextOf,
    partsOf,
    named,

    /** A page of the goods of a round, as the programme has them. */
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

    /** How many pieces of some goods are gone in it. */
    goneOf: (round: Round, goods: number) =>
      sumOf(partsOf(round, goods), ({ gone }) => gone) +
      sumOf([...heldIn(sign, named(round), goods).values()], Number),

    /** The page of some goods in the round that runs, or else in their next one. */
    pageOf(id: number, user?: AccountRow): Page {
      const { stock, onShelf } = goodsOf(id);
      const round = onShelf ? nextOf(id) : undefined;
      const detail = goodsPageOf(id, user, { sign, ...(round && { own: named(round) }) });
      // They aren't sold out, just not in the sale any more.
      if (!round)
        return { detail: { ...detail, goods_stock: stock, goods_num: stock }, state: 'over', seconds: 0 };
      const state = round.start > Date.now() ? 'coming' : 'runs';
      const until = state === 'coming' ? round.start : round.end;
      return { round, detail, state, seconds: Math.ceil((until - Date.now()) / 1000) };
    },

    /** Pieces wait in the cart for the round that they were put in from. */
    putIntoCart(user: AccountRow, round: Round | undefined, goods_id: number, attr: number, num: number) {
      if (!round || !partsOf(round, goods_id).length)
        throw new Refusal(nextOf(goods_id) ? '活动未开始' : '活动已结束');
      const place = { sign, own: JSON.stringify(named(round)) };
      transaction(() => changeCart(user, { goods_id, attr }, (has) => has + num, place));
      return '加入购物车成功';
    },
  };
}
