import { randomBytes, randomInt } from 'node:crypto';
import '../../community/neighbourSeeds';
import { findGoods, goodsOf, optionsOf, pickable } from '../goods/goods';
import { putAside } from '../goods/stock';
import { findOrder, isOver, linesOf, type LineRow } from '../orderRecords';
import { closeByShop } from '../orders/orderSteps';
import { cardOffer, cardsFrom } from '../people/card';
import { couponRecord, couponsFrom } from '../people/coupon';
import { payOut, type Reward } from '../people/rewards';
import type { Prize } from './prizeSale';
import { seedGoods } from '../seeds/fill';
import { boughtCards, giftCardSeeds, type Held } from '../seeds/giftCards';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { countWrong, isResting } from '../../base/password';
import { centsText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import {
  CODE_DAYS,
  plainCode,
  writtenCode,
  type CodeReward,
  type CodeRewardKind,
  type GiftCardStatus,
} from '@/resources/mall/plugins/exchangeCodes';
import { CARD_DISCOUNT } from '@/resources/mall/plugins/vipCardDetail';

/** What a code holds: goods by their kind, coupons and cards by their id; money in cents, a card in days. */
export interface Thing {
  type: CodeRewardKind;
  what: number;
  num: number;
}

export interface GiftCardRow {
  goods: number;
  /** 1: whoever redeems it picks one thing. */
  pick: 0 | 1;
  onSale: 0 | 1;
  holds: string;
}

export interface CodeRow {
  id: number;
  /** Without its hyphens. */
  code: string;
  pick: 0 | 1;
  created_at: string;
  until: string;
  /** The gift card that it stands on, who has bought that, and with which order. */
  goods: number | null;
  buyer: number | null;
  order_id: number | null;
  /** Who has redeemed it. */
  account: number | null;
  redeemed_at: string;
}

export interface RewardRow extends Thing {
  id: number;
  code: number;
  /** Null until it is redeemed, and for what wasn't picked. */
  account: number | null;
  claimed: 0 | 1;
  /** With it goods are ordered. */
  token: string | null;
  order_id: number | null;
}

// What a reward has brought is told by its id, which is never given out again.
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

/** Letters and digits that nobody takes for one another. */
const letters = '23456789ABCDEFGHJKLMNPQRSTUVWXYZ';
/** Sixty random bits: others can't guess it. */
const newCode = () => Array.from({ length: 12 }, () => letters[randomInt(letters.length)]).join('');

/** Makes a code that is worth what `holds` says. */
function addCode(holds: Thing[], { at = Date.now(), ...more }: Partial<CodeRow> & { at?: number } = {}) {
  const id = insert('mall_codes', {
    code: newCode(),
    pick: 0,
    created_at: timeChange(at),
    until: timeChange(at + CODE_DAYS * DAY),
    ...more,
  });
  for (const held of holds) insert('mall_code_rewards', { code: id, ...held });
  return codeBy('id', id)!;
}

/** A gift card has been paid for; the payment makes its code. */
export function addGiftCard(goods: number, buyer: number, order_id: number | null, at?: number) {
  const { pick, holds } = giftCardOf(goods)!;
  return addCode(JSON.parse(holds) as Thing[], { pick, goods, buyer, order_id, at });
}

const codeBy = (column: 'id' | 'code' | 'order_id', value: number | string) =>
  row<CodeRow>(`SELECT * FROM mall_codes WHERE ${column} = ?`, value);
export const codeOfOrder = (order: number) => codeBy('order_id', order);

/** What belongs to a code; once it is redeemed, just what was picked of it. */
export const rewardsOf = ({ id, account }: CodeRow) =>
  rows<RewardRow>(
    `SELECT * FROM mall_code_rewards WHERE code = ? AND (? IS NULL OR account IS NOT NULL) ORDER BY id`,
    id,
    account,
  );

/** Visitors are counted together, anew every ten minutes. */
const visitors = () => `code visitors ${Math.floor(Date.now() / 600_000) % 6}`;
const MOST_OF_VISITORS = 100;

/**
 * The code that somebody has typed, scanned, or got by a link. Wrong ones are counted, and a right one doesn't end that: or
 * whoever has one could try on for ever. Belongs into no transaction, which could undo the count.
 */
export function findCode(typed: string, user?: AccountRow) {
  const found = codeBy('code', plainCode(typed));
  // Nobody guesses one: what others try out never keeps a visitor from the link that they have got.
  if (found && (!user || [found.account, found.buyer].includes(user.id))) return found;
  const road = user ? `code ${user.id}` : visitors();
  if (user && isResting(road)) throw new Refusal('兑换码错误次数过多。请十分钟后再试', 429);
  // From then on each of them counts by themselves.
  if (!user && isResting(road, MOST_OF_VISITORS)) throw new Refusal('请先登录', 401);
  if (found) return found;
  countWrong(road);
  throw new Refusal('兑换码不存在。请检查后重新输入', 404);
}

const isLate = ({ until }: CodeRow) => until <= timeChange(Date.now());

const isPaidBack = ({ order_id }: CodeRow) => Boolean(order_id && isOver(findOrder(order_id)!));

export function statusOf(code: CodeRow): GiftCardStatus {
  if (code.account) return 'used';
  if (!isLate(code)) return 'unused';
  return isPaidBack(code) ? 'refunded' : 'invalid';
}

/** Refuses what somebody can neither look into nor redeem. */
export function refuseGone(code: CodeRow, user?: AccountRow) {
  if (code.account && code.account !== user?.id) throw new Refusal('该兑换码已被兑换');
  if (code.account || !isLate(code)) return;
  throw new Refusal(isPaidBack(code) ? '该礼品卡已退款，不能兑换了' : '该兑换码已过期');
}

const findKind = (attr: number) =>
  row<{ goods: number; stock: number; gone: string | null }>('SELECT * FROM mall_attrs WHERE id = ?', attr)!;
const nameOfKind = (attr: number) => goodsOf(findKind(attr).goods);

/** Whether goods that a code holds are there now; and whether their shop has them no more, so that none come after them. */
const isLeft = ({ type, what, num }: Thing) => type !== 'goods' || findKind(what).stock >= num;
function isDeleted({ type, what }: Thing) {
  if (type !== 'goods') return false;
  const { goods, gone } = findKind(what);
  return gone !== null || goodsOf(goods).gone === 1;
}

/** Whether all that belongs together can be had, or where one thing is picked, any. */
const canHave = ({ pick }: { pick: 0 | 1 }, things: Thing[], isThere: (thing: Thing) => boolean) =>
  pick ? things.some(isThere) : things.every(isThere);

/** The pieces of a kind for which somebody has a code already, also where they may pick something else of it. */
const promised = (attr: number) =>
  row<{ num: number }>(
    `SELECT coalesce(sum(num), 0) AS num FROM mall_code_rewards JOIN mall_codes ON mall_codes.id = mall_code_rewards.code
     WHERE type = 'goods' AND what = ? AND mall_codes.account IS NULL AND until > ?`,
    attr,
    timeChange(Date.now()),
  )!.num;

/**
 * Cards are sold while what they hold can be had, beside what was sold with others. The last of what was deleted is for those
 * who have one already.
 */
export const canBeSold = (card: GiftCardRow) =>
  canHave(
    card,
    JSON.parse(card.holds) as Thing[],
    (held) =>
      held.type !== 'goods' || (!isDeleted(held) && isLeft({ ...held, num: held.num + promised(held.what) })),
  );

/** What was deleted and is used up never comes again: whoever has bought a card for it gets the money back. */
export function giveBackCards() {
  for (const code of rows<CodeRow>(
    'SELECT * FROM mall_codes WHERE order_id IS NOT NULL AND goods IS NOT NULL AND account IS NULL AND until > ?',
    timeChange(Date.now()),
  ))
    if (!canHave(code, rewardsOf(code), (held) => isLeft(held) || !isDeleted(held)))
      closeByShop(code.order_id!, '礼品卡里的商品已下架，款项已退回', '里的商品已下架');
}

/** The order of a card is closed: its code is worth nothing any more, unless it was used before. */
export const endCode = (order: number) =>
  run(
    'UPDATE mall_codes SET until = ? WHERE order_id = ? AND account IS NULL',
    timeChange(Date.now()),
    order,
  );

/** The code is this person's from now on. Its goods are put aside. */
export const redeem = (code: number, user: AccountRow, picked: number) =>
  transaction(() => {
    const found = codeBy('id', code)!;
    refuseGone(found, user);
    // Whoever has just redeemed it may ask again, where the answer got lost.
    if (found.account) return;
    const all = rewardsOf(found);
    const wanted = found.pick ? all.filter(({ id }) => id === picked) : all;
    if (!wanted.length) throw new Refusal('请选择一件礼品');
    for (const { type, what, num } of wanted) {
      if (type !== 'goods') continue;
      const { name } = nameOfKind(what);
      if (!isLeft({ type, what, num }))
        throw new Refusal(
          isDeleted({ type, what, num })
            ? `${name}：已下架，不能兑换了`
            : `${name}：暂时缺货。兑换码仍然有效，请过几天再来兑换`,
        );
      putAside(what, num);
    }
    run(
      'UPDATE mall_codes SET account = ?, redeemed_at = ? WHERE id = ?',
      user.id,
      timeChange(Date.now()),
      code,
    );
    for (const { id } of wanted) run('UPDATE mall_code_rewards SET account = ? WHERE id = ?', user.id, id);
    if (wanted.some(isDeleted)) giveBackCards();
  });

const causeOf = (reward: number) => `code reward ${reward}`;

const worth: Record<Exclude<CodeRewardKind, 'goods'>, (held: Thing) => Reward> = {
  coupon: ({ what, num }) => ({ coupons: Array<number>(num).fill(what) }),
  card: ({ what, num }) => ({ cards: Array<number>(num).fill(what) }),
  integral: ({ num }) => ({ integral: num }),
  balance: ({ num }) => ({ balance: num }),
  svip: ({ num }) => ({ memberDays: num }),
};

const isClaimed = ({ claimed, order_id }: RewardRow) => Boolean(claimed || order_id);

/** Hands out what somebody has got by a code; goods are ordered with the token that it answers. */
export const claim = (typed: string, reward: number, user: AccountRow) =>
  transaction(() => {
    const found = row<RewardRow>(
      `SELECT mall_code_rewards.* FROM mall_code_rewards JOIN mall_codes ON mall_codes.id = mall_code_rewards.code
       WHERE mall_code_rewards.id = ? AND mall_codes.code = ? AND mall_code_rewards.account = ?`,
      reward,
      plainCode(typed),
      user.id,
    );
    if (!found) throw new Refusal('礼品不存在', 404);
    if (isClaimed(found)) throw new Refusal('该礼品已领取');
    if (found.type !== 'goods') {
      payOut(user.id, causeOf(reward), '兑换码兑换', worth[found.type](found));
      run('UPDATE mall_code_rewards SET claimed = 1 WHERE id = ?', reward);
      return '';
    }
    const token = found.token ?? randomBytes(16).toString('hex');
    run('UPDATE mall_code_rewards SET token = ? WHERE id = ?', token, reward);
    return token;
  });

/** How something stands that somebody has got by a code. */
export function standing(reward: number, { id: account }: AccountRow) {
  const found = row<RewardRow>(
    'SELECT * FROM mall_code_rewards WHERE id = ? AND account = ?',
    reward,
    account,
  );
  if (!found) throw new Refusal('礼品不存在', 404);
  const is_send = isClaimed(found) ? (1 as const) : (0 as const);
  return { code: writtenCode(codeBy('id', found.code)!.code), is_send, shipping: '免运费' };
}

/** The goods that an order is for. */
export const claimedGoods = ({ code, token }: Record<string, unknown>) =>
  row<Prize & { code: string }>(
    `SELECT reward.id, reward.account, what AS attr, num, reward.order_id, mall_codes.code
     FROM mall_code_rewards AS reward JOIN mall_codes ON mall_codes.id = reward.code
     WHERE token = ? AND mall_codes.code = ?`,
    String(token),
    plainCode(String(code)),
  );

/** What a reward is, as pages show it. */
function shownHeld({ type, what, num }: Thing) {
  switch (type) {
    case 'goods': {
      const { id } = nameOfKind(what);
      const { name, cover_pic } = pickable(id);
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

/** The same to somebody, with what they have got by it themselves. */
export const shownReward = (reward: RewardRow, account = 0): CodeReward => ({
  goods_id: 0,
  ...shownHeld(reward),
  id: reward.id,
  is_send: isClaimed(reward) ? 1 : 0,
  user_coupon_id: couponsFrom(account, causeOf(reward.id))[0]?.id ?? '',
  user_card_id: cardsFrom(account, causeOf(reward.id))[0]?.id ?? '',
});

/** What a gift card holds, for its page. */
export const heldIn = ({ holds }: GiftCardRow) =>
  (JSON.parse(holds) as Thing[]).map((held): CodeReward => ({
    id: 0,
    is_send: 0,
    goods_id: 0,
    user_coupon_id: '',
    user_card_id: '',
    ...shownHeld(held),
  }));

/** The record that a name in the seeds means. */
function named([type, num, what = '']: Held): Thing {
  if (type === 'goods') {
    const [goods] = findGoods('instr(name, ?) = 1', what);
    const kind = pickable(goods!.id).attr.find(({ stock }) => stock)!;
    return { type, num, what: kind.id };
  }
  if (type === 'coupon') {
    const { id } = row<{ id: number }>('SELECT id FROM mall_coupons WHERE name = ?', what)!;
    return { type, num, what: id };
  }
  return { type, num: type === 'balance' ? num * 100 : num, what: Number(what) };
}

function seed() {
  for (const { picture, pick, gone, holds, ...card } of giftCardSeeds) {
    const goods = seedGoods([], {
      ...card,
      pictures: [`gift-card-${picture}`],
      unit: '张',
      gone: true,
      stock: 200,
      services: ['付款后马上拿到卡', '不限购买人使用'],
      express: '电子卡，付款后自动发放',
    });
    insert('mall_gift_cards', {
      goods,
      pick: Number(Boolean(pick)),
      onSale: Number(!gone),
      holds: JSON.stringify(holds.map(named)),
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
      each: 1,
      rule: '每单限用一张，只能用来购买礼品卡。',
      sale: 'exchange',
    });

  const resident = accountByPhone(demo.resident)!;
  const neighbours = rows<AccountRow>('SELECT * FROM accounts WHERE phone IS NULL ORDER BY id');
  /** What somebody has got that way has long since left the shelf. */
  const redeemedBefore = ({ id }: CodeRow, who: AccountRow, at: string, claimed = 0) => {
    run('UPDATE mall_codes SET account = ?, redeemed_at = ? WHERE id = ?', who.id, at, id);
    run('UPDATE mall_code_rewards SET account = ?, claimed = ? WHERE code = ?', who.id, claimed, id);
  };
  boughtCards.forEach(({ name, days, redeemed }, at) => {
    const bought = Date.now() - days * DAY;
    const [goods] = findGoods('instr(name, ?) = 1', name);
    const code = addGiftCard(goods!.id, resident.id, null, bought);
    const later = timeChange(bought + DAY * 0.9);
    if (redeemed === 'own') redeemedBefore(code, resident, later);
    else if (redeemed) redeemedBefore(code, neighbours[at]!, later, 1);
  });

  // The code whose goods the resident has ordered.
  const order = row<{ id: number; created_at: string }>(
    `SELECT id, created_at FROM mall_orders WHERE sign = 'exchange_claim' AND account = ?`,
    resident.id,
  );
  if (!order) return;
  const [{ attr, num }] = linesOf(order.id) as [LineRow];
  const code = addCode([{ type: 'goods', what: attr, num }], { code: plainCode('LLSC-8842-6107') });
  redeemedBefore(code, resident, order.created_at);
  run('UPDATE mall_code_rewards SET order_id = ? WHERE code = ?', order.id, code.id);
}
