import { earnOn } from './commission';
import { peopleAbove } from '../people/referral';
import { row, table } from '../../base/database';
import type { ShareSetting, ShareWording } from '@/resources/mall/distributor';

/** Of what the first, second and third level below a distributor buy, in hundredths of a percent. */
export const distributorLevels = [
  { name: '普通分销商', rates: [600, 300, 100] },
  { name: '银牌分销商', rates: [700, 350, 120] },
  { name: '金牌分销商', rates: [800, 400, 150] },
];

/** `status` is that of `shareApplyStatus`: 0 waits for the office, 1 is a distributor, 4 was refused, 5 removed. */
interface DistributorRow {
  account: number;
  status: 0 | 1 | 4 | 5;
  /** The place of theirs among the levels. */
  level: number;
  name: string;
  mobile: string;
  /** The answers to the mall's form, as JSON. */
  form: string;
  applied_at: string;
  /** When the office has answered, or has removed them, and why. */
  answered_at: string;
  reason: string;
}

table(
  `CREATE TABLE mall_distributors (
    account INTEGER PRIMARY KEY REFERENCES accounts, status INTEGER NOT NULL, level INTEGER NOT NULL DEFAULT 0,
    name TEXT NOT NULL, mobile TEXT NOT NULL, form TEXT NOT NULL DEFAULT '[]', applied_at TEXT NOT NULL,
    answered_at TEXT NOT NULL DEFAULT '', reason TEXT NOT NULL DEFAULT ''
  );`,
);

export const distributorOf = (account: number) =>
  row<DistributorRow>('SELECT * FROM mall_distributors WHERE account = ?', account);

/** Whoever stands between them and isn't one earns nothing, and the others keep their places. */
earnOn('share', ({ account }) =>
  peopleAbove(account).flatMap((above, at) => {
    const distributor = distributorOf(above);
    if (distributor?.status !== 1) return [];
    return { account: above, rate: distributorLevels[distributor.level]!.rates[at]! };
  }),
);

export const shareSetting = (): ShareSetting => ({
  ...{ share_condition: '2', new_become_condition: ['one_consume', 'total_consume', 'buy_goods'] },
  ...{ auto_share_val: '99', total_consume: '200', share_goods_status: 1, is_show_share_level: 1 },
  ...{ pic_url_home_head: '', pic_url_status: '/images/mall/share/status.png', form_status: 1 },
});

const word = (text: string) => ({ name: '', default: text });
const menu = (picture: string, name: string) => ({ icon: `/images/mall/share/${picture}.png`, name });

export const shareWording: ShareWording = {
  words: {
    share_name: word('分销商'),
    parent_name: word('推荐人'),
    level_name: word('分销商等级'),
    can_be_presented: word('可提现佣金'),
    cash: word('提现'),
    already_presented: word('已提现佣金'),
    order_money_un: word('未结算佣金'),
    one_share: word('一级分销'),
    second_share: word('二级分销'),
    three_share: word('三级分销'),
  },
  menus: {
    money: menu('money', '分销佣金'),
    order: menu('order', '分销订单'),
    cash: menu('cash', '提现明细'),
    team: menu('team', '我的团队'),
    qrcode: menu('poster', '推广海报'),
  },
  apply: { share_apply: word('申请成为分销商') },
};
