import { join } from './plugins';
import { accountByPhone, demo, type AccountRow } from '../base/accounts';
import { insert, row, run, table } from '../base/database';
import type { MemberLevel } from '@/resources/mall/member';

const right = (id: number, picture: string, title: string, content: string) => ({
  ...{ id, pic_url: `/images/mall/member/${picture}.png`, title, content },
});

const rules = '在商城购物的实付金额会累计，达到要求后自动升级。退款的订单不计入。';

export const memberLevels: MemberLevel[] = [['银卡会员', 'silver', 9.8, 500] as const].map(
  ([name, picture, discount, money], at) => ({
    ...{ id: at + 1, level: at + 1, name, discount: String(discount), money: money.toFixed(2), rules },
    pic_url: `/images/mall/member/${picture}.png`,
    bg_pic_url: `/images/mall/member/${picture}-card.png`,
    rights: [right(1, 'discount', '会员折扣', `带会员标记的商品享${discount}折。`)],
  }),
);

/** A partner sells for the mall, and can't buy what it subsidises. A `level` that was given stays. */
table(
  `CREATE TABLE mall_members (
    account INTEGER PRIMARY KEY REFERENCES accounts, level INTEGER NOT NULL DEFAULT 0, partner INTEGER NOT NULL DEFAULT 0
  );`,
  () => {
    insert('mall_members', { account: accountByPhone(demo.recycler)!.id, level: 1 });
    insert('mall_members', { account: accountByPhone(demo.owner)!.id, partner: 1 });
  },
);

join({ menu: () => [{ name: '会员等级', picture: 'level', page: '/pages/member/index/index', place: 60 }] });

const memberOf = ({ id }: Pick<AccountRow, 'id'>) =>
  row<{ level: number; partner: 0 | 1 }>('SELECT level, partner FROM mall_members WHERE account = ?', id);

/** 0 for those without a level. */
export const levelOf = (user?: Pick<AccountRow, 'id'>) => (user && memberOf(user)?.level) || 0;

export const isPartner = (user?: Pick<AccountRow, 'id'>) => Boolean(user && memberOf(user)?.partner);

/** Somebody has at least this level from now on. */
export const giveLevel = (account: number, level: number) =>
  run(
    `INSERT INTO mall_members (account, level) VALUES (?, ?)
     ON CONFLICT DO UPDATE SET level = max(level, excluded.level)`,
    ...[account, level],
  );

export function identityOf(user: AccountRow) {
  const member_level = levelOf(user);
  const level = memberLevels.find(({ level }) => level === member_level);
  return { member_level, level_name: level?.name ?? '普通会员', member_pic_url: level?.pic_url ?? '' };
}

/** As others read somebody's name: "林**" */
export const masked = (name: string) => `${[...name][0] ?? ''}**`;
