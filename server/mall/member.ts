import type { GoodsRow } from './goods/goods';
import { join } from './plugins';
import { spentBy } from './refundRecords';
import { accountByPhone, demo, onAccountsMerged, type AccountRow } from '../base/accountRecords';
import { insert, row, run, table } from '../base/database';
import { levelFor, MEMBER_LEVELS, memberPrice, type MemberLevel } from '@/resources/mall/people/member';

// The levels and special rights of the mall's users. Members pay less for goods with a member price.

const rules =
  '等级按已完成的商城订单计算：过了售后期，实付金额计入消费，达到要求就自动升级；还可以申请售后的订单暂不计入。退款的金额会扣除，等级可能随之下降。充值等活动赠送的等级一直有效。';

/** The rights of members, each with the lowest level that has it, its icon, its title and its text. */
const rights = [
  [1, 'coupon', '专享优惠券', '会员中心有您的专享券，领取后可用'],
  [1, 'birthday', '生日礼物', '生日当月到门店报手机号，领份礼物'],
  [1, 'wrapping', '礼品包装', '送人的商品免费包装，下单时备注'],
  [2, 'tasting', '新品试吃', '每月新品到店，门店为您留一份'],
  [3, 'service', '优先客服', '联系商城客服时，优先为您接待'],
  [4, 'seats', '活动留座', '商城在小区办活动，为您留两个座'],
  [5, 'delivery', '专人送货', '大件由固定师傅送货，并带走包装'],
] as const;

const picture = (name: string) => `/images/mall/member/${name}.png`;

/** The member levels with their texts and pictures, the lowest first. */
export const memberLevels = MEMBER_LEVELS.map(([name, pictureName, discount, money], index): MemberLevel => {
  const level = index + 1;
  const discountRight = [1, 'discount', '会员折扣', `带会员标记的商品享${discount}折`] as const;
  return {
    id: level,
    level,
    name,
    discount: String(discount),
    // What a user has to spend to reach the level.
    money: money.toFixed(2),
    rules,
    pic_url: picture(pictureName),
    bg_pic_url: picture(`${pictureName}-card`),
    rights: [discountRight, ...rights]
      .filter(([lowestLevel]) => lowestLevel <= level)
      .map(([, icon, title, content], id) => ({ id, pic_url: picture(`right-${icon}`), title, content })),
  };
});

/**
 * The special rights of some users:
 *
 * - `level`: the member level that an activity gave them, for ever. Without one it is 0, and only their spending
 *   counts.
 * - `partner` (1): they sell for the mall, and can't buy goods that it subsidises.
 * - `admin` (1): they run the mall.
 */
table(
  `CREATE TABLE mall_members (
    account INTEGER PRIMARY KEY REFERENCES accounts, level INTEGER NOT NULL DEFAULT 0,
    partner INTEGER NOT NULL DEFAULT 0, admin INTEGER NOT NULL DEFAULT 0
  );`,
  () => {
    for (const phone of [demo.resident, demo.recycler])
      insert('mall_members', { account: accountByPhone(phone)!.id, level: 1 });
    insert('mall_members', { account: accountByPhone(demo.owner)!.id, partner: 1 });
    insert('mall_members', { account: accountByPhone(demo.admin)!.id, admin: 1 });
  },
);
// The remaining account gets the rights of both. Without this it would only keep its own.
onAccountsMerged((from, into) =>
  run(
    `INSERT INTO mall_members SELECT ?, level, partner, admin FROM mall_members WHERE account = ?
     ON CONFLICT DO UPDATE SET level = max(level, excluded.level), partner = max(partner, excluded.partner),
       admin = max(admin, excluded.admin)`,
    into,
    from,
  ),
);

// The list of goods with a member price: `pages/goods/list?sign=member`. Goods without a fixed price (`negotiable`) are
// left out.
join({
  list: { name: 'member', where: () => 'member = 1 AND negotiable = 0' },
});

const memberOf = ({ id }: Pick<AccountRow, 'id'>) =>
  row<{ level: number; partner: 0 | 1; admin: 0 | 1 }>('SELECT * FROM mall_members WHERE account = ?', id);

/** The user's level: the one given or the one earned by spending, whichever is higher; 0 for those without a level. */
export const levelOf = (user?: Pick<AccountRow, 'id'>) =>
  user ? Math.max(memberOf(user)?.level ?? 0, levelFor(memberLevels, spentBy(user.id))) : 0;

export const isPartner = (user?: Pick<AccountRow, 'id'>) => Boolean(user && memberOf(user)?.partner);

export const isAdmin = (user?: Pick<AccountRow, 'id'>) => Boolean(user && memberOf(user)?.admin);

/** Raises the user's level to at least `level`. */
export const raiseLevel = (account: number, level: number) =>
  run(
    `INSERT INTO mall_members (account, level) VALUES (?, ?)
     ON CONFLICT DO UPDATE SET level = max(level, excluded.level)`,
    account,
    level,
  );

/**
 * A user's member prices: `memberPriceOf` calculates the member price of some goods from their usual price, both in
 * cents. Users without a level get the prices of the first level: pages show these to them, but they only pay them once
 * they are members (`isMember`).
 */
export function memberPricesOf(user?: AccountRow) {
  const level = levelOf(user);
  const priceLevel = memberLevels[Math.max(level, 1) - 1]!;
  return {
    isMember: level > 0,
    memberPriceOf: ({ member }: Pick<GoodsRow, 'member'>, cents: number) =>
      member ? memberPrice(cents, priceLevel) : cents,
  };
}

/** The fields of a user's record that tell their member level. */
export function identityOf(user: AccountRow) {
  const member_level = levelOf(user);
  const record = memberLevels.find(({ level }) => level === member_level);
  return { member_level, level_name: record?.name ?? '普通会员', member_pic_url: record?.pic_url ?? '' };
}

/** A name as other users see it: "林**" */
export const maskedName = (name: string) => `${[...name][0] ?? ''}**`;
