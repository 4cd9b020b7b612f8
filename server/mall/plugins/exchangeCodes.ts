import { randomBytes, randomInt } from 'node:crypto';
import '../../community/neighbourSeeds';
import { findGoods, goodsOf, optionsOf, goodsForPicker } from '../goods/goods';
import { takePieces } from '../goods/stock';
import { findOrder, isOrderClosed, linesOf, type LineRow } from '../orderRecords';
import { closeByShop } from '../orders/orderSteps';
import { cardOffer, cardsFrom } from '../people/card';
import { couponRecord, couponsFrom } from '../people/coupon';
import { payReward, type Reward } from '../people/rewards';
import type { Prize } from './prizeSale';
import { seedGoods } from '../seeds/fill';
import { boughtCards, giftCardSeeds, type GiftCardContent } from '../seeds/giftCards';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { countWrongTry, isRateLimited } from '../../base/password';
import { centsText, timeChange } from '@/resources/base/format';
import { DAY, MINUTE } from '@/resources/base/time';
import {
  CODE_DAYS,
  normalizeCode,
  formatCode,
  type CodeReward,
  type CodeRewardKind,
  type GiftCardStatus,
} from '@/resources/mall/plugins/exchangeCodes';
import { CARD_DISCOUNT } from '@/resources/mall/plugins/vipCardDetail';

/**
 * Exchange codes (兑换码) and their rewards. Most codes belong to a gift card that a user has bought; others stand alone.
 * The user who redeems a code can then claim its rewards.
 */

/** A reward that a gift card or a code has. */
export interface CodeContent {
  type: CodeRewardKind;
  /** The id of the kind of goods, the coupon or the card; 0 for points, balance and member days. */
  what: number;
  /** The number of pieces, points or days; balance is in cents. */
  num: number;
}

/** A gift card that the mall sells. */
export interface GiftCardRow {
  /** The id of the goods that stand for the card, so that it can be ordered. */
  goods: number;
  /** 1: the user who redeems the card chooses one of its rewards; 0: they get all. */
  pick: 0 | 1;
  onSale: 0 | 1;
  /** The rewards, `CodeContent[]` as JSON. */
  holds: string;
}

/** An exchange code. */
export interface CodeRow {
  id: number;
  /** Without hyphens. */
  code: string;
  /** 1: the user who redeems the code chooses one of its rewards; 0: they get all. */
  pick: 0 | 1;
  created_at: string;
  /** Until when the code can be redeemed. */
  until: string;
  /** The gift card with this code, its buyer and the order that has paid for it; null for a code alone. */
  goods: number | null;
  buyer: number | null;
  order_id: number | null;
  /** The user who has redeemed the code; null before that. */
  account: number | null;
  redeemed_at: string;
}

/** A reward of a code. */
export interface RewardRow extends CodeContent {
  id: number;
  /** The id of the code. */
  code: number;
  /** The user who has redeemed the code; null before, and for rewards that they haven't chosen. */
  account: number | null;
  /** 1: it was paid out. Goods have an order (`order_id`) instead. */
  claimed: 0 | 1;
  /** Authorises the order that claims the goods; null before that. */
  token: string | null;
  order_id: number | null;
}

// The ids of rewards are never used again (AUTOINCREMENT), as the logs of points and balance name rewards by them.
table(
  `CREATE TABLE mall_gift_cards (
    goods INTEGER PRIMARY KEY REFERENCES mall_goods, pick INTEGER NOT NULL, onSale INTEGER NOT NULL, holds TEXT NOT NULL
  );
  CREATE TABLE mall_codes (
    id INTEGER PRIMARY KEY AUTOINCREMENT, code TEXT NOT NULL UNIQUE, pick INTEGER NOT NULL, created_at TEXT NOT NULL,
    until TEXT NOT NULL, goods INTEGER REFERENCES mall_goods, buyer INTEGER REFERENCES accounts,
    order_id INTEGER REFERENCES mall_orders, account INTEGER REFERENCES accounts, redeemed_at TEXT NOT NULL DEFAULT ''
  );
  CREATE INDEX mall_codes_bought ON mall_codes (buyer, created_at);
  CREATE INDEX mall_codes_redeemed ON mall_codes (account, redeemed_at);
  CREATE INDEX mall_codes_ordered ON mall_codes (order_id);
  CREATE TABLE mall_code_rewards (
    id INTEGER PRIMARY KEY AUTOINCREMENT, code INTEGER NOT NULL REFERENCES mall_codes, type TEXT NOT NULL,
    what INTEGER NOT NULL, num INTEGER NOT NULL, account INTEGER REFERENCES accounts,
    claimed INTEGER NOT NULL DEFAULT 0, token TEXT UNIQUE, order_id INTEGER REFERENCES mall_orders
  );
  CREATE INDEX mall_code_rewards_of ON mall_code_rewards (code);
  CREATE INDEX mall_code_rewards_ordered ON mall_code_rewards (order_id);`,
  seed,
);

export const giftCardOf = (goods: number) =>
  row<GiftCardRow>('SELECT * FROM mall_gift_cards WHERE goods = ?', goods);

/** Letters and digits without those that look alike, such as 0 and O. */
const letters = '23456789ABCDEFGHJKLMNPQRSTUVWXYZ';
/** 12 of 32 letters are 60 random bits: too many to guess. */
const newCode = () => Array.from({ length: 12 }, () => letters[randomInt(letters.length)]).join('');

/** Creates a code with these rewards. */
function addCode(
  rewards: CodeContent[],
  { at = Date.now(), ...more }: Partial<CodeRow> & { at?: number } = {},
) {
  const id = insert('mall_codes', {
    code: newCode(),
    pick: 0,
    created_at: timeChange(at),
    until: timeChange(at + CODE_DAYS * DAY),
    ...more,
  });
  for (const reward of rewards) insert('mall_code_rewards', { code: id, ...reward });
  return codeBy('id', id)!;
}

/** Creates the code of a gift card that was paid for. */
export function addGiftCard(goods: number, buyer: number, order_id: number | null, at?: number) {
  const { pick, holds } = giftCardOf(goods)!;
  return addCode(JSON.parse(holds) as CodeContent[], { pick, goods, buyer, order_id, at });
}

const codeBy = (column: 'id' | 'code' | 'order_id', value: number | string) =>
  row<CodeRow>(`SELECT * FROM mall_codes WHERE ${column} = ?`, value);
export const codeOfOrder = (order: number) => codeBy('order_id', order);

/** The rewards of a code; once it is redeemed, only those that the user has got. */
export const rewardsOf = ({ id, account }: CodeRow) =>
  rows<RewardRow>(
    `SELECT * FROM mall_code_rewards WHERE code = ? AND (? IS NULL OR account IS NOT NULL) ORDER BY id`,
    id,
    account,
  );

/**
 * The name under which wrong codes of visitors are counted. All visitors share one count. Every ten minutes a new count
 * starts under another name. After an hour the six names are used again: their old counts have expired by then.
 */
const visitorsKey = () => `code visitors ${Math.floor(Date.now() / (10 * MINUTE)) % 6}`;
const VISITORS_LIMIT = 100;

/**
 * Finds a code that was typed, scanned, or opened by a link. Wrong codes are counted, so that nobody can try out many.
 * A right code doesn't reset the count, else knowing one would allow endless tries. Must not run in a transaction: a
 * rollback would undo the count.
 */
export function findCode(typed: string, user?: AccountRow) {
  const found = codeBy('code', normalizeCode(typed));
  // Visitors with a right code aren't limited, as one of them could use up the tries of all. Users always reach their
  // own codes.
  if (found && (!user || [found.account, found.buyer].includes(user.id))) return found;
  const rateLimitKey = user ? `code ${user.id}` : visitorsKey();
  if (user && isRateLimited(rateLimitKey)) throw new Refusal('兑换码错误次数过多。请十分钟后再试', 429);
  // After a login each user has a count of their own.
  if (!user && isRateLimited(rateLimitKey, VISITORS_LIMIT)) throw new Refusal('请先登录', 401);
  if (found) return found;
  countWrongTry(rateLimitKey);
  throw new Refusal('兑换码不存在。请检查后重新输入', 404);
}

const isExpired = ({ until }: CodeRow) => until <= timeChange(Date.now());

/** Whether the order for a gift card was refunded. */
const isRefunded = ({ order_id }: CodeRow) => Boolean(order_id && isOrderClosed(findOrder(order_id)!));

/** The state of a gift card's code, as the app names it. */
export function statusOf(code: CodeRow): GiftCardStatus {
  if (code.account) return 'used';
  // The code of a refunded card has always expired: see `expireCode`.
  if (!isExpired(code)) return 'unused';
  return isRefunded(code) ? 'refunded' : 'invalid';
}

/** Refuses a code that this user can neither open nor redeem: another user has redeemed it, or it has expired. */
export function refuseInvalidCode(code: CodeRow, user?: AccountRow) {
  if (code.account && code.account !== user?.id) throw new Refusal('该兑换码已被兑换');
  if (code.account || !isExpired(code)) return;
  throw new Refusal(isRefunded(code) ? '该礼品卡已退款，不能兑换了' : '该兑换码已过期');
}

const findKind = (attr: number) =>
  row<{ goods: number; stock: number; gone: string | null }>('SELECT * FROM mall_attrs WHERE id = ?', attr)!;
const goodsOfKind = (attr: number) => goodsOf(findKind(attr).goods);

/** Whether a reward is available now: goods need enough stock, all others are always available. */
const isInStock = ({ type, what, num }: CodeContent) => type !== 'goods' || findKind(what).stock >= num;
/** Whether the shop has deleted the goods of a reward: then their stock isn't filled up again. */
function isDeleted({ type, what }: CodeContent) {
  if (type !== 'goods') return false;
  const { goods, gone } = findKind(what);
  return gone !== null || goodsOf(goods).gone === 1;
}

/** Whether enough rewards are available: one of them if the user chooses one (`pick`), else all. */
const hasRewards = (
  { pick }: { pick: 0 | 1 },
  rewards: CodeContent[],
  isAvailable: (reward: CodeContent) => boolean,
) => (pick ? rewards.some(isAvailable) : rewards.every(isAvailable));

/**
 * The pieces of a kind that the valid codes may still need. Codes whose user may choose another reward are included.
 */
const piecesForCodes = (attr: number) =>
  row<{ num: number }>(
    `SELECT coalesce(sum(num), 0) AS num FROM mall_code_rewards JOIN mall_codes ON mall_codes.id = mall_code_rewards.code
     WHERE type = 'goods' AND what = ? AND mall_codes.account IS NULL AND until > ?`,
    attr,
    timeChange(Date.now()),
  )!.num;

/**
 * Whether a card can be sold: its rewards have to be in stock, beside the pieces that the codes sold before may still
 * need. Deleted goods don't count: their last pieces are kept for those codes.
 */
export const canBeSold = (card: GiftCardRow) =>
  hasRewards(
    card,
    JSON.parse(card.holds) as CodeContent[],
    (reward) =>
      reward.type !== 'goods' ||
      (!isDeleted(reward) && isInStock({ ...reward, num: reward.num + piecesForCodes(reward.what) })),
  );

/** Refunds the sold cards whose goods are deleted and out of stock: their codes can't be redeemed any more. */
export function refundDeletedCards() {
  for (const code of rows<CodeRow>(
    'SELECT * FROM mall_codes WHERE order_id IS NOT NULL AND goods IS NOT NULL AND account IS NULL AND until > ?',
    timeChange(Date.now()),
  ))
    // The second text follows the name of the card in the notice to its buyer.
    if (!hasRewards(code, rewardsOf(code), (reward) => isInStock(reward) || !isDeleted(reward)))
      closeByShop(code.order_id!, '礼品卡里的商品已下架，款项已退回', '里的商品已下架');
}

/** Lets the code of a closed order expire, unless it was redeemed before. */
export const expireCode = (order: number) =>
  run(
    'UPDATE mall_codes SET until = ? WHERE order_id = ? AND account IS NULL',
    timeChange(Date.now()),
    order,
  );

/** Redeems a code for a user, and reserves its goods. `picked` is the reward that they have chosen, if they have to. */
export const redeem = (code: number, user: AccountRow, picked: number) =>
  transaction(() => {
    const found = codeBy('id', code)!;
    refuseInvalidCode(found, user);
    // The same user has redeemed it before: they ask again after a lost answer.
    if (found.account) return;
    const all = rewardsOf(found);
    const chosen = found.pick ? all.filter(({ id }) => id === picked) : all;
    if (!chosen.length) throw new Refusal('请选择一件礼品');
    for (const { type, what, num } of chosen) {
      if (type !== 'goods') continue;
      const { name } = goodsOfKind(what);
      if (!isInStock({ type, what, num }))
        throw new Refusal(
          isDeleted({ type, what, num })
            ? `${name}：已下架，不能兑换了`
            : `${name}：暂时缺货。兑换码仍然有效，请过几天再来兑换`,
        );
      takePieces(what, num);
    }
    run(
      'UPDATE mall_codes SET account = ?, redeemed_at = ? WHERE id = ?',
      user.id,
      timeChange(Date.now()),
      code,
    );
    for (const { id } of chosen) run('UPDATE mall_code_rewards SET account = ? WHERE id = ?', user.id, id);
    // The user may have got the last pieces of deleted goods, which other cards need, too.
    if (chosen.some(isDeleted)) refundDeletedCards();
  });

/** The name of a reward in the logs of points and balance, and on the coupons and cards that it has brought. */
const causeOf = (reward: number) => `code reward ${reward}`;

/** What each type of reward pays out; `svip` are days of the paid member card. */
const payouts: Record<Exclude<CodeRewardKind, 'goods'>, (content: CodeContent) => Reward> = {
  coupon: ({ what, num }) => ({ coupons: Array<number>(num).fill(what) }),
  card: ({ what, num }) => ({ cards: Array<number>(num).fill(what) }),
  integral: ({ num }) => ({ integral: num }),
  balance: ({ num }) => ({ balance: num }),
  svip: ({ num }) => ({ memberDays: num }),
};

const isClaimed = ({ claimed, order_id }: RewardRow) => Boolean(claimed || order_id);

/** Pays out a reward of a redeemed code. For goods it answers a token instead, with which the user orders them. */
export const claim = (typed: string, reward: number, user: AccountRow) =>
  transaction(() => {
    const found = row<RewardRow>(
      `SELECT mall_code_rewards.* FROM mall_code_rewards JOIN mall_codes ON mall_codes.id = mall_code_rewards.code
       WHERE mall_code_rewards.id = ? AND mall_codes.code = ? AND mall_code_rewards.account = ?`,
      reward,
      normalizeCode(typed),
      user.id,
    );
    if (!found) throw new Refusal('礼品不存在', 404);
    if (isClaimed(found)) throw new Refusal('该礼品已领取');
    if (found.type !== 'goods') {
      payReward(user.id, causeOf(reward), '兑换码兑换', payouts[found.type](found));
      run('UPDATE mall_code_rewards SET claimed = 1 WHERE id = ?', reward);
      return '';
    }
    const token = found.token ?? randomBytes(16).toString('hex');
    run('UPDATE mall_code_rewards SET token = ? WHERE id = ?', token, reward);
    return token;
  });

/** The state of a reward that a user has got by a code. */
export function rewardState(reward: number, { id: account }: AccountRow) {
  const found = row<RewardRow>(
    'SELECT * FROM mall_code_rewards WHERE id = ? AND account = ?',
    reward,
    account,
  );
  if (!found) throw new Refusal('礼品不存在', 404);
  const is_send = isClaimed(found) ? (1 as const) : (0 as const);
  return { code: formatCode(codeBy('id', found.code)!.code), is_send, shipping: '免运费' };
}

/** The reward that an order form names by its `code` and `token`. */
export const rewardInOrder = ({ code, token }: Record<string, unknown>) =>
  row<Prize & { code: string }>(
    `SELECT reward.id, reward.account, what AS attr, num, reward.order_id, mall_codes.code
     FROM mall_code_rewards AS reward JOIN mall_codes ON mall_codes.id = reward.code
     WHERE token = ? AND mall_codes.code = ?`,
    String(token),
    normalizeCode(String(code)),
  );

/** A reward as pages show it, without its state. */
function shownContent({ type, what, num }: CodeContent) {
  switch (type) {
    case 'goods': {
      const { id } = goodsOfKind(what);
      const { name, cover_pic } = goodsForPicker(id);
      const attr_list = optionsOf(what);
      const attr_str = attr_list.map(({ attr_name }) => attr_name).join('，');
      return {
        type,
        goods_info: { name, cover_pic, attr_str: attr_str === '默认' ? '' : attr_str },
        goods_num: num,
        goods_id: id,
        attr: attr_list,
        attr_id: what,
      };
    }
    case 'card': {
      const { pic_url, name, number } = cardOffer(what);
      return { type, card_info: { pic_url, name, number }, card_num: num };
    }
    case 'coupon': {
      const { name, type: kind, discount, discount_limit, sub_price, min_price } = couponRecord(what);
      const coupon_info = { name, type: kind, discount, discount_limit, sub_price, min_price };
      return { type, coupon_info, coupon_num: num };
    }
    case 'integral':
      return { type, name: '积分', integral_num: num };
    case 'balance':
      return { type, name: '余额', balance: centsText(num) };
    case 'svip':
      return { type, name: `超级会员卡${num}天`, svip_info: { discount: CARD_DISCOUNT } };
  }
}

/** A reward as pages show it, with the coupon or card that this account has got by it. */
export const shownReward = (reward: RewardRow, account = 0): CodeReward => ({
  goods_id: 0,
  ...shownContent(reward),
  id: reward.id,
  is_send: isClaimed(reward) ? 1 : 0,
  user_coupon_id: couponsFrom(account, causeOf(reward.id))[0]?.id ?? '',
  user_card_id: cardsFrom(account, causeOf(reward.id))[0]?.id ?? '',
});

/** The rewards of a gift card that is for sale, for its page. */
export const rewardsOfCard = ({ holds }: GiftCardRow) =>
  (JSON.parse(holds) as CodeContent[]).map((reward): CodeReward => ({
    id: 0,
    is_send: 0,
    goods_id: 0,
    user_coupon_id: '',
    user_card_id: '',
    ...shownContent(reward),
  }));

/** The reward that a seed describes by name. */
function rewardOfSeed([type, num, what = '']: GiftCardContent): CodeContent {
  if (type === 'goods') {
    const [goods] = findGoods('instr(name, ?) = 1', what);
    const kind = goodsForPicker(goods!.id).attr.find(({ stock }) => stock)!;
    return { type, num, what: kind.id };
  }
  if (type === 'coupon') {
    const { id } = row<{ id: number }>('SELECT id FROM mall_coupons WHERE name = ?', what)!;
    return { type, num, what: id };
  }
  return { type, num: type === 'balance' ? num * 100 : num, what: Number(what) };
}

/** Demo data: the gift cards on sale, coupons for them, and the cards that the demo resident has bought. */
function seed() {
  for (const { picture, pick, gone: isDiscontinued, holds, ...card } of giftCardSeeds) {
    const goods = seedGoods([], {
      ...card,
      pictures: [`gift-card-${picture}`],
      unit: '张',
      // All cards are off the shelves, also those on sale: gift cards have pages of their own.
      offShelf: true,
      stock: 200,
      services: ['付款后马上拿到卡', '不限购买人使用'],
      express: '电子卡，付款后自动发放',
    });
    insert('mall_gift_cards', {
      goods,
      pick: Number(Boolean(pick)),
      onSale: Number(!isDiscontinued),
      holds: JSON.stringify(holds.map(rewardOfSeed)),
    });
  }
  for (const [name, off, least] of [
    ['礼品卡立减券', 5, 59],
    ['礼品卡满减券', 12, 128],
  ] as const)
    insert('mall_coupons', {
      name,
      off: off * 100,
      least: least * 100,
      each: 1, // the number of these coupons that a user can take
      rule: '每单限用一张，只能用来购买礼品卡。',
      sale: 'exchange', // the sale of gift cards
    });

  const resident = accountByPhone(demo.resident)!;
  const neighbours = rows<AccountRow>('SELECT * FROM accounts WHERE phone IS NULL ORDER BY id');
  /** Marks a code as redeemed in the past, without taking its goods from today's stock. */
  const markRedeemed = ({ id }: CodeRow, user: AccountRow, at: string, claimed = 0) => {
    run('UPDATE mall_codes SET account = ?, redeemed_at = ? WHERE id = ?', user.id, at, id);
    run('UPDATE mall_code_rewards SET account = ?, claimed = ? WHERE code = ?', user.id, claimed, id);
  };
  boughtCards.forEach(({ name, days, redeemed }, index) => {
    const boughtAt = Date.now() - days * DAY;
    const [goods] = findGoods('instr(name, ?) = 1', name);
    const code = addGiftCard(goods!.id, resident.id, null, boughtAt);
    const redeemedAt = timeChange(boughtAt + DAY * 0.9);
    // 'own': the resident has redeemed the card, but not claimed its rewards yet. Neighbours have claimed them.
    if (redeemed === 'own') markRedeemed(code, resident, redeemedAt);
    else if (redeemed) markRedeemed(code, neighbours[index]!, redeemedAt, 1);
  });

  // The resident has an order for goods of a code (`exchange_claim`), which orderSeeds.ts has added. This is the code
  // for it. Some tests don't load orderSeeds.ts.
  const order = row<{ id: number; created_at: string }>(
    `SELECT id, created_at FROM mall_orders WHERE sign = 'exchange_claim' AND account = ?`,
    resident.id,
  );
  if (!order) return;
  const [{ attr, num }] = linesOf(order.id) as [LineRow];
  const code = addCode([{ type: 'goods', what: attr, num }], { code: normalizeCode('LLSC-8842-6107') });
  markRedeemed(code, resident, order.created_at);
  run('UPDATE mall_code_rewards SET order_id = ? WHERE code = ?', order.id, code.id);
}
