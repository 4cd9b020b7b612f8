import * as v from 'valibot';
import { findGoods, goodsOf, goodsToPick, shownGoods, type GoodsWithStock } from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { searchGoods } from '../pages/search';
import { joinPieces, pieces } from '../orders/cart';
import { sell } from '../orders/checkout';
import { pictureOf } from '../orders/checkoutLines';
import { sumOf } from '../orderRecords';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import { ALL_DISCOUNTS, type Offer, type Sold, type Wanted } from '../sale';
import { pickPlans, pickCartSeeds } from '../seeds/pick';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { scheduleJob, onJob } from '../../base/due';
import { id, list, maybe, paging, text } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { centsText } from '@/resources/base/format';
import { splitByCost } from '@/resources/base/shares';
import { DAY } from '@/resources/base/time';
import { FOR_CART, whyCannotBuy, type MallGoods } from '@/resources/mall/goods/goods';
import {
  addToPicks,
  deletePicks,
  editPicks,
  PICK_LASTS,
  pickCart,
  pickGoods,
  pickIndex,
  missingForSet,
  type PickLine,
} from '@/resources/mall/plugins/pick';

/**
 * Any N for one price (N元任选): each set of N pieces has one price, whichever goods of the activity a buyer picks. Buyers
 * collect the pieces in a cart that only this sale has. One activity follows another. Their goods, price and N come
 * from the plans in `seeds/pick.ts`, which take turns.
 */
const sign = 'pick';

// mall_picks has the activities, mall_pick_goods the goods of each plan (its index in `pickPlans`). The ids of
// activities and cart lines are never used again (AUTOINCREMENT), as phones remember them.
table(
  `CREATE TABLE mall_picks (id INTEGER PRIMARY KEY AUTOINCREMENT, ends INTEGER NOT NULL);
  CREATE TABLE mall_pick_goods (
    plan INTEGER NOT NULL, goods INTEGER NOT NULL REFERENCES mall_goods, UNIQUE (plan, goods)
  );
  CREATE TABLE mall_pick_cart (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts,
    activity INTEGER NOT NULL REFERENCES mall_picks, attr INTEGER NOT NULL REFERENCES mall_attrs,
    num INTEGER NOT NULL CHECK (num > 0), UNIQUE (account, activity, attr)
  );`,
  () => {
    pickPlans.forEach(({ goods }, plan) =>
      goods.forEach((name) => insert('mall_pick_goods', { plan, goods: goodsNamed(name).id })),
    );
    const ends = Date.now() - 2 * DAY;
    const activities = [insert('mall_picks', { ends }), beginNext(ends)];
    const { id: account } = accountByPhone(demo.resident)!;
    // The resident's cart; `ago` 0 is the running activity, 1 the one before.
    for (const { goods, ago } of pickCartSeeds) {
      const attr = goodsToPick(goodsNamed(goods)).attr.find(({ stock }) => stock)!.id;
      insert('mall_pick_cart', { account, activity: activities.at(-1 - ago)!, attr, num: 1 });
    }
  },
);
// Adds up the pieces of both carts when two accounts are merged.
joinPieces('mall_pick_cart', 'activity, attr');

/** The goods whose name begins like this. */
const goodsNamed = (start: string) => findGoods('instr(name, ?) = 1', start)[0]!;

const ACTIVITY_ENDS = 'any N for one price ends';
/**
 * Begins the next activity after one that ended at the time `previousEnd`. Activities that would have passed while the
 * server was off are skipped.
 */
function beginNext(previousEnd: number) {
  const missed = Math.max(0, Math.floor((Date.now() - previousEnd) / PICK_LASTS));
  const ends = previousEnd + (missed + 1) * PICK_LASTS;
  const activity = insert('mall_picks', { ends });
  scheduleJob(ends - Date.now(), ACTIVITY_ENDS, activity);
  return activity;
}
onJob(ACTIVITY_ENDS, (id) =>
  beginNext(row<{ ends: number }>('SELECT ends FROM mall_picks WHERE id = ?', Number(id))!.ends),
);

/** The running activity with its plan: the title, the price of a set (`price`, in yuan) and its pieces (`num`). */
function running() {
  const found = row<{ id: number; ends: number }>(
    'SELECT * FROM mall_picks WHERE ends > ? ORDER BY id LIMIT 1',
    Date.now(),
  );
  if (!found) return;
  const planIndex = found.id % pickPlans.length;
  return { ...found, ...pickPlans[planIndex]!, planIndex };
}
type Running = NonNullable<ReturnType<typeof running>>;

const ruleOf = ({ price, num }: Running) => ({ rule_price: centsText(price * 100), rule_num: num });
const secondsLeft = ({ ends }: Running) => Math.ceil((ends - Date.now()) / 1000);
/** Whether some goods are in an activity. */
const isIn = (activity: Running | undefined, goods: number) =>
  Boolean(
    activity && row('SELECT 1 FROM mall_pick_goods WHERE plan = ? AND goods = ?', activity.planIndex, goods),
  );

/**
 * The prices of the pieces that are wanted together. If they make whole sets, the price of the sets is divided among
 * them in proportion to their usual prices: a returned piece is refunded at its share. Else they cost the usual price.
 */
function offersFor(wanted: Wanted[]): (Offer | undefined)[] {
  const activity = running();
  if (!activity) return wanted.map(() => undefined);
  const usualPrices = wanted.map(({ usual, num }) => usual * num);
  const sets = sumOf(wanted, ({ num }) => num) / activity.num;
  const prices = Number.isInteger(sets) ? splitByCost(sets * activity.price * 100, usualPrices) : usualPrices;
  return wanted.map(({ goods }, index) =>
    isIn(activity, goods.id) ? { cents: prices[index]!, ends: new Date(activity.ends) } : undefined,
  );
}

/** A line of the sale's own cart. */
interface CartRow {
  id: number;
  activity: number;
  attr: number;
  num: number;
  goods: number;
}
const linesOf = (account: number) =>
  rows<CartRow>(
    `SELECT mall_pick_cart.*, goods FROM mall_pick_cart JOIN mall_attrs ON mall_attrs.id = attr
     WHERE account = ? ORDER BY activity DESC, mall_pick_cart.id DESC`,
    account,
  );

/** The id of the line in the sale's cart from which an order line comes. */
const cartLineOf = ({ own }: Sold['lines'][number]) => Number(own.line);

/**
 * Checks that the ordered pieces are in the buyer's cart for the running activity, and make whole sets. `entry` has the
 * fields that the sale's page has sent with the order.
 */
function whyNot({ user, lines, entry }: Sold) {
  const activity = running();
  if (!activity || Number(entry.pick_activity_id) !== activity.id) return '活动已结束';
  const cart = linesOf(user.id).filter((line) => line.activity === activity.id);
  const isInCart = (line: Sold['lines'][number]) =>
    cart.some(({ id, attr }) => id === cartLineOf(line) && attr === line.attr.id);
  const hasRepeatedLine = new Set(lines.map(cartLineOf)).size < lines.length;
  if (hasRepeatedLine || !lines.every(isInCart)) return '凑单有变动，请返回凑单页查看';
  const missing = missingForSet(
    sumOf(lines, ({ num }) => num),
    activity.num,
  );
  if (missing) return `任选${activity.num}件为一组，请再选${missing}件`;
}

join({
  deals: { name: 'N元任选', picture: 'pick', page: '/plugins/pick/index/index', place: 250 },
  list: {
    name: sign,
    where: () => `id IN (SELECT goods FROM mall_pick_goods WHERE plan = ${running()?.planIndex ?? -1})`,
    shown: shownPicks,
  },
  sale: {
    sign,
    pageOf: (goods) => `/plugins/pick/detail/detail?goods_id=${goods}`,
    allowedDiscounts: { ...ALL_DISCOUNTS, member: false, card: false, reduction: false },
    // The sale's own data on an order line: `line`, the id of the line in the sale's cart. `whyNot` refuses order lines
    // without it.
    own: v.pipe(
      v.object({ cart_id: maybe(id()) }),
      v.transform(({ cart_id }) => ({ line: cart_id })),
    ),
    offer: offersFor,
    whyNot,
    reserve({ lines }) {
      for (const line of lines) {
        // The buyer may have added more on another phone: these stay in the cart.
        const { changes } = run(
          'UPDATE mall_pick_cart SET num = num - ? WHERE id = ? AND num > ?',
          line.num,
          cartLineOf(line),
          line.num,
        );
        if (!changes) run('DELETE FROM mall_pick_cart WHERE id = ?', cartLineOf(line));
      }
    },
  },
});
sell(sign);
drawPosters(sign);

/** Goods as lists show them. Their unit is 件, a piece, as sets are counted in pieces. */
function shownPicks(found: GoodsWithStock[], user?: AccountRow) {
  const activity = running();
  return shownGoods(found, user, sign).map((goods, index): MallGoods => ({
    ...goods,
    unit: '件',
    original_price: centsText(found[index]!.original),
    ...(activity && ruleOf(activity)),
  }));
}

/** The parameters of the goods list. `page` is missing if the app only needs the rules. */
const listFilter = v.object({ ...paging, page: maybe(paging.page), keyword: maybe(text()) });
answerAll(pickIndex, listFilter, ({ asked, user }) => {
  const activity = running();
  if (!activity) throw new Refusal('活动已结束，下一场马上开始');
  const { id, title, banner, num, colours } = activity;
  // No filters; `sort` 4 is the number sold, `sort_type` -1 descending.
  const filter = { cat_id: 0, coupon_id: 0, mch_id: 0, full_reduce: 0, sort: 4, sort_type: -1 };
  const { list, pagination } = searchGoods({ ...asked, ...filter, sign });
  return {
    list: shownPicks(list, user),
    pagination,
    activity: { id, ...ruleOf(activity) },
    title,
    bg_url: `/images/mall/pick/${banner}.png`,
    form: { bg: { color: colours[0] }, text: { color: colours[1] } },
    rule: numbered(
      `活动商品任选${num}件为一组，每组${activity.price}元；可以多选几组，同一件商品也可以选几件。`,
      '先把商品加入凑单，件数正好凑满整组才能下单。',
      '任选价可以使用优惠券和积分，不能和会员价、会员卡折扣、满减一起使用。',
      '退货时，每件商品按原价占整组的比例退款。',
      '活动结束后，没有下单的商品不再享受任选价；已经提交的订单，在付款期限内仍按任选价付款。',
    ),
  };
});

const MAX_OTHER_GOODS = 8;
answerAll(pickGoods, v.object({ id: id() }), ({ asked, user }) => {
  const activity = running();
  const goods = goodsOf(asked.id);
  const isRunning = isIn(activity, goods.id);
  const detail = { ...goodsPageOf(goods.id, user, { sign }), original_price: centsText(goods.original) };
  const others = findGoods(
    `onShelf = 1 AND id <> ? AND id IN (SELECT goods FROM mall_pick_goods WHERE plan = ?)
     ORDER BY sold DESC, id LIMIT ?`,
    goods.id,
    activity?.planIndex ?? -1,
    MAX_OTHER_GOODS,
  );
  return {
    // Outside of the activity the page shows the shop's stock, so that the goods don't look sold out.
    detail: isRunning ? detail : { ...detail, goods_stock: goods.stock, goods_num: goods.stock },
    ...(activity && { activity: { id: activity.id, ...ruleOf(activity) } }),
    list: shownPicks(others, user),
    // 1: the goods are in the running activity.
    activity_status: isRunning ? (1 as const) : (0 as const),
    activity_time: isRunning ? secondsLeft(activity!) : 0,
  };
});

/** The goods and the kind of a cart line, as its owner can buy them now. */
function goodsAndKindOf(user: AccountRow, line: Pick<CartRow, 'goods' | 'attr'>) {
  const goods = goodsToPick(goodsOf(line.goods), user, { sign, kind: line.attr });
  const kind = goods.attr.find(({ id }) => id === line.attr);
  if (!kind) throw new Refusal('请先选规格');
  return { goods, kind };
}

/** The cart; lines that can't be bought any more come last. */
answerAll(pickCart, ({ user }) => {
  const activity = running();
  const lines = user ? linesOf(user.id) : [];
  const shown = lines.map((line): PickLine => {
    const { id, goods: goods_id, attr: attr_id, num, activity: pick_activity_id } = line;
    const { goods, kind } = goodsAndKindOf(user!, line);
    const isOver = pick_activity_id !== activity?.id || !isIn(activity, goods_id);
    // A kind that the shop has deleted (`gone`) has no stock, either.
    const reason = kind.stock
      ? whyCannotBuy(goods, kind, 1, FOR_CART)
      : kind.gone
        ? '该规格已下架'
        : '已售罄';
    return {
      id,
      goods_id,
      attr_id,
      num,
      pick_activity_id,
      attrs: { id: kind.id, attr: kind.attr_list, price: kind.price, stock: kind.stock },
      name: goods.name,
      page_url: goods.page_url,
      unit: goods.unit,
      cover_pic: pictureOf(goods, kind) || goods.cover_pic,
      invalid: isOver ? '活动已结束' : (reason ?? ''),
    };
  });
  return {
    list: [...shown.filter(({ invalid }) => !invalid), ...shown.filter(({ invalid }) => invalid)],
    ...(activity && {
      ...ruleOf(activity),
      pick_activity_id: activity.id,
      activity_time: secondsLeft(activity),
    }),
  };
});

/** Refuses more pieces of a kind than this user can buy. */
function checkPieces(user: AccountRow, line: Pick<CartRow, 'goods' | 'attr' | 'num'>) {
  const { goods, kind } = goodsAndKindOf(user, line);
  const reason = whyCannotBuy(goods, kind, line.num, FOR_CART);
  if (reason) throw new Refusal(`${goods.name}：${reason}`);
}

const addForm = v.object({ goods_id: id(), attr: id(), num: pieces, pick_activity_id: id() });
answer(addToPicks, addForm, ({ asked: { goods_id: goods, attr, num, pick_activity_id }, user }) =>
  transaction(() => {
    const activity = running();
    if (activity?.id !== pick_activity_id || !isIn(activity, goods)) throw new Refusal('活动已结束');
    const existing = linesOf(user.id).find((line) => line.activity === activity.id && line.attr === attr);
    checkPieces(user, { goods, attr, num: (existing?.num ?? 0) + num });
    run(
      `INSERT INTO mall_pick_cart (account, activity, attr, num) VALUES (?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET num = num + excluded.num`,
      user.id,
      activity.id,
      attr,
      num,
    );
    return '已加入凑单';
  }),
);

const editForm = v.object({ list: list(v.object({ id: id(), num: pieces }), 1000) });
// The app sends all lines, changed or not. Lines that were deleted on another phone meanwhile are ignored.
answer(editPicks, editForm, ({ asked, user }) =>
  transaction(() => {
    const cartLines = new Map(linesOf(user.id).map((line) => [line.id, line]));
    for (const { id, num } of asked.list) {
      const line = cartLines.get(id);
      if (!line || line.num === num) continue;
      if (num > line.num) checkPieces(user, { ...line, num });
      run('UPDATE mall_pick_cart SET num = ? WHERE id = ?', num, id);
    }
  }),
);

answer(deletePicks, v.object({ cart_id_list: list(id(), 1000) }), ({ asked, user }) => {
  for (const id of asked.cart_id_list)
    run('DELETE FROM mall_pick_cart WHERE id = ? AND account = ?', id, user.id);
});
