import * as v from 'valibot';
import { IS_NEIGHBOUR_SQL } from '../../community/neighbourSeeds';
import {
  findGoods,
  goodsOf,
  goodsToPick,
  offeredIn,
  pageOfGoods,
  goodsForPicker,
  shownGoods,
  type GoodsRow,
} from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { sell } from '../orders/checkout';
import { pictureOf } from '../orders/checkoutLines';
import { unguessableNumber } from '../people/card';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import { IS_KEPT_SQL } from '../refundRecords';
import { ALL_DISCOUNTS, type Buyer, type Offer, type Sold, type Wanted } from '../sale';
import { begunBargains, cuttable } from '../seeds/bargain';
import { runWithTicket, ticket, resultOfTicket } from '../tickets';
import { accountByPhone, demo, onAccountsMerged, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { cancelJob, scheduleJob, onJob } from '../../base/due';
import { limitAndOffset, mallPageOf } from '../../base/paging';
import { id, paging } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { notify, noticeHtml } from '../../community/notice';
import { centsOf, centsText, dateText, minuteText, timeChange } from '@/resources/base/format';
import { DAY, HOUR } from '@/resources/base/time';
import { optionNames, whyCannotBuy } from '@/resources/mall/goods/goods';
import {
  LOWEST_PRICE_REACHED,
  bargainBanner,
  bargainDetail,
  bargainGoods,
  bargainProgress,
  bargainSetting,
  cutMade,
  cutPrice,
  CUTS_PER_PAGE,
  HAS_CUT,
  HELPS_A_DAY,
  myBargains,
  nextCut,
  startBargain,
  startedBargain,
  BARGAIN_NOTICE_TIME,
  whyClosed,
  type BargainProgress,
  type BargainStatus,
  type Cut,
  type CutMade,
  type MyBargain,
} from '@/resources/mall/plugins/bargain';

/**
 * Bargains (砍价): a user starts a bargain for some goods, and friends cut the price by random amounts, down to its
 * lowest, the floor. The user can buy one piece at the price reached, until the bargain ends.
 */
const sign = 'bargain';

/** The terms on which some goods can be bargained for. */
interface Terms {
  goods: number;
  attr: number;
  /** The lowest price, in cents. */
  floor: number;
  /** The number of cuts that it takes to reach the floor. */
  people: number;
  /** How long each bargain runs. */
  hours: number;
  /**
   * The start of the first activity, the period in which users can bargain for the goods; in milliseconds since 1970.
   * Each activity takes `days`, and the next one follows at once.
   */
  begins: number;
  days: number;
}

/** A user's bargain for one piece. */
interface BargainRow extends Pick<Terms, 'goods' | 'attr' | 'floor' | 'people'> {
  /** A random number: anybody who knows it can open the bargain. */
  id: number;
  account: number;
  /** The price at the start of the bargain, and the price reached so far (`now`), in cents. */
  price: number;
  now: number;
  /** The number of cuts so far. */
  cuts: number;
  /** When the bargain ends, in milliseconds since 1970. */
  ends: number;
  /** The order by which the user has bought the piece; null until then. */
  order_id: number | null;
  order_no: string | null;
  /** 1: the order still has to be paid online. Orders with cash on delivery have 0. */
  unpaid: 0 | 1;
  /** 1: the order is closed. */
  closed: 0 | 1;
}

table(
  `CREATE TABLE mall_bargain_goods (
    goods INTEGER PRIMARY KEY REFERENCES mall_goods, attr INTEGER NOT NULL REFERENCES mall_attrs,
    floor INTEGER NOT NULL, people INTEGER NOT NULL, hours INTEGER NOT NULL, begins INTEGER NOT NULL, days INTEGER NOT NULL
  );
  CREATE TABLE mall_bargains (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, goods INTEGER NOT NULL REFERENCES mall_goods,
    attr INTEGER NOT NULL REFERENCES mall_attrs, price INTEGER NOT NULL, floor INTEGER NOT NULL,
    people INTEGER NOT NULL, began INTEGER NOT NULL, ends INTEGER NOT NULL, order_id INTEGER REFERENCES mall_orders,
    CHECK (floor >= 0 AND price - floor >= people)
  );
  CREATE INDEX mall_bargains_of ON mall_bargains (account, goods);
  CREATE INDEX mall_bargains_for ON mall_bargains (order_id);
  CREATE TABLE mall_bargain_cuts (
    id INTEGER PRIMARY KEY, bargain INTEGER NOT NULL REFERENCES mall_bargains,
    account INTEGER NOT NULL REFERENCES accounts, cents INTEGER NOT NULL CHECK (cents > 0), at TEXT NOT NULL,
    UNIQUE (bargain, account)
  );
  CREATE INDEX mall_bargain_cuts_by ON mall_bargain_cuts (account, at);`,
);

const termsOf = (goods: number) => row<Terms>('SELECT * FROM mall_bargain_goods WHERE goods = ?', goods);

/** The times of the current activity, or of the first one if that is still to come. */
function activityOf({ begins, days }: Terms) {
  const pastActivities = Math.max(0, Math.floor((Date.now() - begins) / (days * DAY)));
  const start = begins + pastActivities * days * DAY;
  // Ends one second before the next activity begins.
  return { start, end: start + days * DAY - 1000 };
}

const usualPrice = (attr: number) =>
  row<{ price: number }>('SELECT price FROM mall_attrs WHERE id = ?', attr)!.price;
/** Whether the price is far enough above the floor for each friend to cut at least a cent. */
const canBeCut = ({ attr, floor, people }: Pick<Terms, 'attr' | 'floor' | 'people'>) =>
  usualPrice(attr) - floor >= people;

/**
 * Adds the price reached to a bargain. If it was ordered, that is the price of the order (`cost`). Until then the sum
 * of the cuts (`off`) is taken off the price at the start, or off the shop's price if that is lower now.
 */
function withCurrentPrice({
  off,
  cost,
  ...bargain
}: Omit<BargainRow, 'now'> & { off: number; cost: number | null }) {
  if (cost !== null) return { ...bargain, now: cost };
  const usual = usualPrice(bargain.attr);
  const [price, floor] = [Math.min(usual, bargain.price), Math.min(usual, bargain.floor)];
  return { ...bargain, price, floor, now: Math.max(floor, price - off) };
}

/** Finds bargains by a condition in SQL, in which they are called `one`; the newest come first. */
const bargainsWhere = (where: string, ...values: number[]): BargainRow[] =>
  rows<Parameters<typeof withCurrentPrice>[0]>(
    `SELECT one.*, count(cents) AS cuts, coalesce(sum(cents), 0) AS off,
       (SELECT cost FROM mall_order_lines WHERE order_id = mall_orders.id) AS cost,
       coalesce(mall_orders.status = 0 AND is_pay = 0 AND pay_type <> 2, 0) AS unpaid,
       coalesce(cancel_status = 1, 0) AS closed, mall_orders.no AS order_no
     FROM mall_bargains AS one LEFT JOIN mall_bargain_cuts ON bargain = one.id
       LEFT JOIN mall_orders ON mall_orders.id = order_id
     WHERE ${where} GROUP BY one.id ORDER BY began DESC`,
    ...values,
  ).map(withCurrentPrice);

function findBargain(id: number) {
  const [bargain] = bargainsWhere('one.id = ?', id);
  if (!bargain) throw new Refusal('砍价不存在', 404);
  return bargain;
}

/** 0: running. 1: ordered. 2: over. */
const statusOf = ({ order_id, ends }: BargainRow): BargainStatus =>
  order_id ? 1 : ends > Date.now() ? 0 : 2;

const isRunning = (bargain: BargainRow) => statusOf(bargain) === 0;

/** Why the goods of a running bargain can't be bought now, as a message; empty if they can, or if it doesn't run. */
const whyGoodsClosed = (bargain: BargainRow) =>
  isRunning(bargain) ? whyClosed(goodsForPicker(bargain.goods), bargain.attr) : '';

/**
 * A user's open bargains: those that haven't ended yet, and weren't ordered, or only by an order that still has to be
 * paid online.
 */
const openBargains = (account: number) =>
  bargainsWhere('one.account = ? AND ends > ?', account, Date.now()).filter(
    ({ order_id, unpaid }) => !order_id || unpaid,
  );
const openBargainFor = ({ id }: AccountRow, goods: number) =>
  openBargains(id).find((bargain) => bargain.goods === goods);

/** The bargain that an order form names (`bargain_order_id`), if it is the buyer's own. */
const bargainIn = ({ user, entry }: Buyer) =>
  bargainsWhere('one.id = ? AND one.account = ?', Number(entry?.bargain_order_id) || 0, user?.id ?? 0)[0];

/** The limit of pieces that one buyer can get by bargains, and how many of them are left. */
function limitFor({ id, most }: GoodsRow, user?: AccountRow) {
  const { bought } = row<{ bought: number }>(
    `SELECT count(*) AS bought FROM mall_bargains JOIN mall_orders ON mall_orders.id = mall_bargains.order_id
       JOIN mall_order_lines AS sold ON sold.order_id = mall_orders.id
     WHERE mall_bargains.account = ? AND mall_bargains.goods = ? AND ${IS_KEPT_SQL}`,
    user?.id ?? 0,
    id,
  )!;
  return { most, rest: Math.max(0, most - bought) };
}

/**
 * The price of goods in the sale. An order, which has an `entry`, costs the price reached in its bargain. Pages show
 * the floor. If the shop's price has fallen too low for new bargains, only users with an open bargain still see the
 * goods in the sale.
 */
function offerFor({ goods, attr }: Wanted, { user, entry }: Buyer): Offer | undefined {
  const limit = limitFor(goods, user);
  if (entry) {
    const bargain = bargainIn({ user, entry });
    return bargain?.attr === attr ? { cents: bargain.now, limit } : undefined;
  }
  const terms = termsOf(goods.id);
  if (terms?.attr !== attr || !(canBeCut(terms) || (user && openBargainFor(user, goods.id)))) return;
  return { cents: terms.floor, limit };
}

/** Why a bargain can't be ordered, as a message; undefined if it can. */
function whyNotOrder(sold: Sold) {
  const bargain = bargainIn(sold);
  if (!bargain) return '砍价不存在';
  if (bargain.order_id) return bargain.unpaid ? '砍价订单已提交，请到我的订单付款' : '该砍价已购买';
  if (bargain.ends <= Date.now()) return '砍价已结束';
  const [line, ...others] = sold.lines;
  if (others.length || line!.attr.id !== bargain.attr || line!.num !== 1) return '砍价商品每次只能购买一件';
}

join({
  menu: () => [
    {
      name: '我的砍价',
      picture: 'bargain',
      page: '/plugins/bargain/order-list/order-list',
      group: 'sales',
      place: 110,
    },
  ],
  deals: { name: '砍价', picture: 'bargain', page: '/plugins/bargain/index/index', place: 110 },
  deleted({ id, gone }) {
    // Only some kinds were deleted: `whyGoodsClosed` tells the users whose kind is missing.
    if (!gone) return;
    rows<{ id: number }>('SELECT id FROM mall_bargains WHERE goods = ? AND ends > ?', id, Date.now()).forEach(
      (bargain) => endBargain(bargain.id),
    );
  },
  sale: {
    sign,
    pageOf: (goods) => `/plugins/bargain/goods/goods?goods_id=${goods}`,
    allowedDiscounts: { ...ALL_DISCOUNTS, member: false, card: false, reduction: false },
    // The goods' own limits of pieces don't apply: a bargain is for one piece, and `offer` has the limit for a user.
    replaces: ['least', 'most'],
    offer: (wanted, buyer) => wanted.map((one) => offerFor(one, buyer)),
    whyNot: whyNotOrder,
    reserve(sold, order) {
      const sql = 'UPDATE mall_bargains SET order_id = ? WHERE id = ? AND order_id IS NULL';
      if (!run(sql, order, bargainIn(sold)!.id).changes) throw new Refusal('该砍价已购买');
    },
    // Closing an unpaid order lets its buyer go on with the bargain. After a payment, or with cash on delivery, it is
    // used up.
    release: (order) =>
      void run(
        `UPDATE mall_bargains SET order_id = NULL
         WHERE order_id = ? AND EXISTS (SELECT 1 FROM mall_orders WHERE id = order_id AND is_pay = 0 AND pay_type <> 2)`,
        order,
      ),
  },
});
sell(sign);
drawPosters(sign);

/** A refusal that the page shows as a dialog about a limit. */
const limitRefusal = (title: string, sub_title: string) =>
  new Refusal(title, 400, { error_type: 'limit', title, sub_title });

/** The goods as a buyer finds them, and their kind that is in the sale. */
function pickFor(goods: GoodsRow['id'], { attr }: Pick<Terms, 'attr'>, user?: AccountRow) {
  const pick = goodsToPick(goodsOf(goods), user, { sign, kind: attr });
  return { pick, kind: pick.attr.find((one) => one.id === attr)! };
}

/** Starts a bargain for some goods, unless the user has an open one for them. Answers the id of the bargain. */
function beginBargain(user: AccountRow, goods: number) {
  const openBargain = openBargainFor(user, goods);
  if (openBargain) return openBargain.id;
  const terms = termsOf(goods);
  if (!terms) throw new Refusal('该商品没有参加砍价', 404);
  const { start, end } = activityOf(terms);
  if (start > Date.now()) throw new Refusal('活动未开始');
  // The shop may have lowered the price to near the floor.
  if (!canBeCut(terms)) throw new Refusal('该商品暂时不能砍价');
  const { pick, kind } = pickFor(goods, terms, user);
  const { status, rest_number, text } = pick.limit_buy;
  const hasReachedLimit = status === 1 && rest_number < 1;
  if (hasReachedLimit) throw limitRefusal(text, '您已经买到了最多的数量，去看看别的商品吧');
  const reason = kind.stock ? whyCannotBuy(pick, kind, 1) : '已售罄';
  if (reason) throw new Refusal(reason);
  const ends = Math.min(Date.now() + terms.hours * HOUR, end);
  const untilReminder = ends - BARGAIN_NOTICE_TIME - Date.now();
  return transaction(() => {
    const bargain = addBargain(user.id, terms, ends);
    if (untilReminder > 0) scheduleJob(untilReminder, ENDS_SOON, bargain);
    return bargain;
  });
}

/** The job that reminds a user shortly before a bargain ends. */
const ENDS_SOON = 'bargain ends soon';
onJob(ENDS_SOON, (id) => {
  const bargain = findBargain(Number(id));
  // The bargain may have ended while the server was off.
  if (!isRunning(bargain) || whyGoodsClosed(bargain)) return;
  const { account, goods, now, ends } = bargain;
  const [name, endTime, price] = [goodsOf(goods).name, minuteText(timeChange(ends)), centsText(now)];
  const notice = noticeHtml`“${name}”的砍价将在${endTime}结束，现在是${price}元。`;
  notify(
    account,
    'system',
    `${notice}<a href="/plugins/bargain/activity/activity?id=${bargain.id}">去看看</a>`,
  );
});

function addBargain(
  account: number,
  { goods, attr, floor, people }: Terms,
  ends: number,
  began = Date.now(),
) {
  const bargain = { account, goods, attr, price: usualPrice(attr), floor, people, began, ends };
  return insert('mall_bargains', { id: unguessableNumber(), ...bargain });
}

// The app expects a ticket, though the bargain has already begun.
answer(startBargain, v.object({ goods_id: id() }), ({ asked: { goods_id }, user }) => {
  const bargain_order_id = beginBargain(user, goods_id);
  return runWithTicket(user, () => ({ bargain_order_id }));
});
answer(startedBargain, ticket, ({ asked, user }) => resultOfTicket(user, asked));

const hasCut = (user: AccountRow, { id }: BargainRow) =>
  Boolean(row('SELECT 1 FROM mall_bargain_cuts WHERE bargain = ? AND account = ?', id, user.id));

/** Refuses if this user can't cut the price in this bargain. */
function checkCut(user: AccountRow, bargain: BargainRow) {
  if (hasCut(user, bargain)) throw new Refusal(HAS_CUT);
  if (bargain.order_id) throw new Refusal('这件商品已经下单，不用再砍了');
  if (bargain.ends <= Date.now()) throw new Refusal('砍价已结束');
  if (!goodsOf(bargain.goods).onShelf) throw new Refusal('该商品已下架');
  // A cut in the user's own bargain doesn't count as help for others, which is limited per day.
  if (bargain.account === user.id) return;
  const { helps } = row<{ helps: number }>(
    `SELECT count(*) AS helps FROM mall_bargain_cuts JOIN mall_bargains ON mall_bargains.id = bargain
     WHERE mall_bargain_cuts.account = ? AND at >= ? AND mall_bargains.account <> ?`,
    user.id,
    dateText(new Date()),
    user.id,
  )!;
  if (helps >= HELPS_A_DAY)
    throw limitRefusal('今天的帮砍次数用完了', `每天可以帮${HELPS_A_DAY}位邻居砍价，明天再来吧`);
}

/** Cuts the price of a bargain by a random amount; answers the amount in cents. */
function addCut(account: number, { id: bargain, now, floor, people, cuts }: BargainRow, at = Date.now()) {
  const aboveFloor = now - floor;
  // Each cut that is still to come takes off a cent at least. If the shop's price has risen again after the floor was
  // reached, no cuts are left: then this one takes off all the rest.
  const cutsLeft = Math.min(aboveFloor, people - cuts);
  const cents = nextCut(aboveFloor, cutsLeft, Math.random());
  insert('mall_bargain_cuts', { bargain, account, cents, at: timeChange(at) });
  return cents;
}

answer(cutPrice, v.object({ bargain_order_id: id() }), ({ asked: { bargain_order_id }, user }) => {
  const bargain = findBargain(bargain_order_id);
  checkCut(user, bargain);
  return runWithTicket(user, (): CutMade => {
    // The app gets this refusal in answer to `cutMade`.
    if (bargain.now <= bargain.floor) throw new Refusal(LOWEST_PRICE_REACHED);
    const price = centsText(addCut(user.id, bargain));
    return {
      info: { user_id: user.id, price },
      bargain: { user_id: bargain.account, nickname: initiatorOf(bargain).name },
    };
  });
});
answer(cutMade, ticket, ({ asked, user }) => resultOfTicket(user, asked));

/** Ends a bargain now, before its time; if it is one of the demo data, it isn't extended any more. */
function endBargain(bargain: number) {
  run('UPDATE mall_bargains SET ends = ? WHERE id = ?', Date.now(), bargain);
  cancelJob(EXTEND_DEMO, bargain);
}

onAccountsMerged((from, into) => {
  // If both accounts have cut the price of the same bargain, the two cuts become one. So the bargain needs one cut less
  // to reach the floor.
  for (const { id, bargain, cents } of rows<{ id: number; bargain: number; cents: number }>(
    'SELECT id, bargain, cents FROM mall_bargain_cuts WHERE account = ?',
    from,
  )) {
    const sql = 'UPDATE mall_bargain_cuts SET cents = cents + ? WHERE bargain = ? AND account = ?';
    if (!run(sql, cents, bargain, into).changes) continue;
    run('DELETE FROM mall_bargain_cuts WHERE id = ?', id);
    run('UPDATE mall_bargains SET people = people - 1 WHERE id = ?', bargain);
  }
  // If both have an open bargain for the same goods, the one with the lower price is kept.
  const others = openBargains(into);
  for (const one of openBargains(from)) {
    const other = others.find(({ goods }) => goods === one.goods);
    if (!other) continue;
    endBargain((one.now < other.now ? other : one).id);
  }
});

const initiatorOf = ({ account }: BargainRow) =>
  row<AccountRow>('SELECT * FROM accounts WHERE id = ?', account)!;

answerAll(
  bargainProgress,
  v.object({ bargain_order_id: id(), page: paging.page }),
  ({ asked, user }): BargainProgress => {
    const bargain = findBargain(asked.bargain_order_id);
    const { price, floor, now, goods, ends, account, cuts, unpaid, order_id } = bargain;
    const { pick, kind } = pickFor(goods, bargain);
    const { name, headerimg } = initiatorOf(bargain);
    const isMine = account === user?.id;
    return {
      bargain_order_id: bargain.id,
      goods_id: goods,
      goods_attr_id: kind.id,
      status: statusOf(bargain),
      order_id: isMine && unpaid ? order_id! : 0,
      is_mine: isMine ? 1 : 0,
      has_cut: user && hasCut(user, bargain) ? 1 : 0,
      why_not: whyGoodsClosed(bargain),
      initiator_avatar: headerimg ?? '',
      initiator_nickname: name,
      cover_pic: pictureOf(pick, kind) || pick.cover_pic,
      app_share_pic: pick.cover_pic,
      goods_name: pick.name,
      // `optionNames` is empty for the only option of goods without a choice: that one is left out.
      select_attr_group: kind.attr_list
        .filter((option) => optionNames({ attr_list: [option] }))
        .map(({ attr_id, attr_group_name, attr_name }) => ({ id: attr_id, attr_group_name, attr_name })),
      price: centsText(price),
      min_price: centsText(floor),
      now_price: centsText(now),
      bargain_price: centsText(price - now),
      bargain_price_per: now > floor ? Math.floor(((price - now) / (price - floor)) * 100) : 100,
      reset_time: Math.max(0, Math.ceil((ends - Date.now()) / 1000)),
      total_people: cuts,
      list: rows<Cut & { cents: number }>(
        `SELECT mall_bargain_cuts.id, coalesce(headerimg, '') AS avatar, name AS nickname, cents
         FROM mall_bargain_cuts JOIN accounts ON accounts.id = account
         WHERE bargain = ? ORDER BY mall_bargain_cuts.id DESC LIMIT ? OFFSET ?`,
        bargain.id,
        ...limitAndOffset({ page: asked.page, size: CUTS_PER_PAGE }),
      ).map(({ cents, ...cut }) => ({ ...cut, price: centsText(cents) })),
    };
  },
);

answer(myBargains, v.object(paging), ({ asked, user }) => {
  const { list: mine, pagination } = mallPageOf(bargainsWhere('one.account = ?', user.id), asked);
  const list = mine.map((bargain): MyBargain => {
    const { price, now, floor, goods, ends, order_id, order_no, unpaid, closed } = bargain;
    const { pick, kind } = pickFor(goods, bargain);
    return {
      bargain_order_id: bargain.id,
      goods_id: goods,
      goods_attr_id: kind.id,
      name: pick.name,
      cover_pic: pictureOf(pick, kind) || pick.cover_pic,
      attr_name: optionNames(kind),
      price: centsText(price),
      now_price: centsText(now),
      min_price: centsText(floor),
      reset_price: centsText(now), // the app reads the current price from this field, too
      status: statusOf(bargain),
      finish_at: timeChange(ends),
      order_id: order_id ?? 0,
      order_no: order_no ?? '',
      is_pay: order_id && !unpaid ? 1 : 0,
      is_closed: closed,
      why_not: whyGoodsClosed(bargain),
    };
  });
  return { list, pagination };
});

/** SQL condition for goods that can be bargained for now. */
const onOffer = () =>
  offeredIn(
    sign,
    `onShelf = 1 AND id IN (SELECT goods FROM mall_bargain_goods WHERE begins <= ${Date.now()})`,
  );

answerAll(bargainGoods, v.object(paging), ({ asked, user }) => {
  const { list: found, pagination } = pageOfGoods(asked, `${onOffer()} ORDER BY id`);
  const list = shownGoods(found, user, sign).map((goods) => ({
    ...goods,
    goods_id: goods.id,
    cutters: termsOf(goods.id)!.people,
  }));
  return { list, pagination };
});

/** The pictures of the banner, by the beginning of the names of their goods. */
const bannerPictures = { 羊毛围巾手套礼盒: 'scarf-2', 茉莉花茶: 'tea-1' };
answerAll(bargainBanner, () => ({
  list: Object.entries(bannerPictures).flatMap(([name, picture]) => {
    const [goods] = findGoods(`${onOffer()} AND instr(name, ?) = 1`, name);
    const pic_url = `/images/mall/topics/${picture}.png`;
    return goods ? [{ pic_url, page_url: `/plugins/bargain/goods/goods?goods_id=${goods.id}` }] : [];
  }),
}));

answerAll(bargainDetail, v.object({ goods_id: id() }), ({ asked: { goods_id }, user }) => {
  const terms = termsOf(goods_id);
  if (!terms) throw new Refusal('该商品没有参加砍价', 404);
  const detail = goodsPageOf(goods_id, user, { sign });
  const { start, end } = activityOf(terms);
  const openBargain = user && openBargainFor(user, goods_id);
  const { name, subtitle, cover_pic, limit_buy, goods_coupon_center } = detail;
  return {
    bargain: {
      goods_id,
      goods_attr_id: terms.attr,
      name,
      subtitle,
      cover_pic,
      begin_time: timeChange(start),
      end_time: timeChange(end),
      people: terms.people,
      goods: { ...detail, original_price: centsText(usualPrice(terms.attr)) },
      ...(openBargain && {
        bargain_info: {
          bargain_order_id: openBargain.id,
          finish_at: timeChange(openBargain.ends),
          now_price: centsText(openBargain.now),
          order_id: openBargain.order_id ?? 0,
        },
      }),
      limit_buy,
      template_message: ['bargain-ends'],
      goods_coupon_center,
    },
  };
});

answerAll(bargainSetting, () => ({
  title: [
    '帮我砍一刀吧，砍完就能买到心仪的好货',
    '邻居，帮个小忙：点一下，价格就往下掉',
    '差您一刀！一起把价格砍到底',
  ].join('\n'),
  rule: numbered(
    '选好商品发起砍价，再请邻居帮忙。每一次砍价，每位邻居只能帮忙砍一刀。',
    '每次砍掉的金额是随机的，砍到底价为止。',
    '砍价结束前，您随时可以按当时的价格购买。下单以后就不能再砍了；没有付款的订单关闭后，可以在剩下的时间里接着砍。',
    '砍价商品可以使用优惠券和积分，不能和会员价、会员卡折扣、满减一起使用。',
    `每天最多可以帮${HELPS_A_DAY}位邻居砍价。`,
    '库存有限，下单付款以后才算买到。',
  ),
}));

/** Running bargains of the demo resident are extended whenever they end, so that there is always one to look at. */
const EXTEND_DEMO = 'demo bargain goes on';
function extendDemo(bargain: number, duration: number) {
  run('UPDATE mall_bargains SET ends = ? WHERE id = ?', Date.now() + duration, bargain);
  scheduleJob(duration, EXTEND_DEMO, bargain);
}
onJob(EXTEND_DEMO, (bargain) => {
  const { id, goods, order_id, unpaid } = findBargain(Number(bargain));
  // An unpaid order may be closed, and the bargain then goes on.
  if (!order_id || unpaid) extendDemo(id, termsOf(goods)!.hours * HOUR);
});

table('', () => {
  const begins = new Date().setHours(0, 0, 0, 0);
  const goodsNamed = (name: string) => findGoods('instr(name, ?) = 1', name)[0]!.id;
  for (const { goods: name, kind = 0, floor, people, hours } of cuttable) {
    const goods = goodsNamed(name);
    const kinds = rows<{ id: number }>('SELECT id FROM mall_attrs WHERE goods = ? ORDER BY id', goods);
    const terms = { goods, attr: kinds[kind]!.id, floor: centsOf(floor), people, hours };
    insert('mall_bargain_goods', { ...terms, begins, days: 30 });
  }
  const resident = accountByPhone(demo.resident)!.id;
  const neighbours = rows<{ id: number }>(
    `SELECT id FROM accounts WHERE ${IS_NEIGHBOUR_SQL} ORDER BY id`,
  ).map(({ id }) => id);
  const now = Date.now();
  // Bargains that the demo resident has begun `days` days and five hours ago. The first of the `cuts` is by the
  // resident, the others are by neighbours. Lists show the newest bargain first, so `index` makes each one a bit older
  // than the one before.
  for (const [index, { goods, cuts, days }] of begunBargains.entries()) {
    const terms = termsOf(goodsNamed(goods))!;
    const began = now - days * DAY - 5 * HOUR - index;
    const bargain = addBargain(resident, terms, began + terms.hours * HOUR, began);
    [resident, ...neighbours.slice(0, cuts - 1)].forEach((account, cut) =>
      addCut(account, findBargain(bargain), began + cut * HOUR),
    );
    const isStillRunning = days === 0;
    if (isStillRunning) extendDemo(bargain, terms.hours * HOUR - 5 * HOUR);
  }
});
