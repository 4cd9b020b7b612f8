import * as v from 'valibot';
import '../earning/agents';
import '../earning/distributor';
import { findGoods, goodsToPick, type Counted } from '../goods/goods';
import { submit } from '../orders/checkout';
import { orderForm } from '../orders/checkoutForm';
import { finishOrder, handOver } from '../orders/orderSteps';
import { accountByPhone, demo, type AccountRow } from '../../base/accounts';
import { insert, row, run, table } from '../../base/database';
import { settle } from '../../base/payments';
import { timeChange } from '@/resources/base/format';

const DAY = 86_400_000;
const daysAgo = (days: number) => timeChange(Date.now() - days * DAY);

/** Whom the demo resident has brought to the mall, whom these have, and whom those. */
const team = [
  '橙子妈妈 老周爱下厨 三号楼小陈 许阿姨 南门修车老吴 琳琳 安安 顾老师 小满爸爸 阿宽 爱跑步的小董 豆豆奶奶 七楼的猫 老韩 小鹿 陆医生 晨晨妈 大刘 苗苗 吉他手阿飞 方老师 汤圆 九号院老谢 小乔',
  '江边的风 圆圆 老马识途 一粒米 夏天 石头 卷卷 冬冬妈妈 胖虎 小树 茶茶 阿布 老梁 橘子汽水',
  '木木 潇潇 一只小羊',
].map((names) => names.split(' '));

/** What becomes of the orders of one person after the other: how many days ago, and how far it has come. */
const stages = ['finished', 'paid', 'finished', 'unpaid', 'finished', 'finished', 'received'] as const;

function buy(buyer: AccountRow, goods: Counted, num: number, days: number, stage: (typeof stages)[number]) {
  const { id, attr } = goodsToPick(goods, buyer);
  const line = { id, goods_attr_id: attr.find(({ stock }) => stock >= num)!.id, num };
  const form = { list: [{ mch_id: 0, send_type: 'offline', goods_list: [line] }] };
  const payment = submit(buyer, v.parse(orderForm, { ...form, name: buyer.name, mobile: '13900002468' }), '');
  const { id: order } = row<{ id: number }>('SELECT max(id) AS id FROM mall_orders')!;
  run('UPDATE mall_orders SET created_at = ? WHERE id = ?', daysAgo(days), order);
  if (stage === 'unpaid') return;
  settle(payment, 'wxpay');
  if (stage === 'paid') return;
  handOver(order);
  if (stage === 'finished') finishOrder(order);
}

table('', () => {
  const resident = accountByPhone(demo.resident)!;
  insert('mall_distributors', {
    ...{ account: resident.id, status: 1, level: 1, name: resident.name, mobile: resident.phone },
    ...{ applied_at: daysAgo(90), answered_at: daysAgo(90) },
  });
  insert('mall_referrals', {
    ...{ account: accountByPhone(demo.tenant)!.id, referrer: resident.id, since: daysAgo(40) },
  });
  const goods = findGoods(
    `type = 'goods' AND onShelf = 1 AND negotiable = 0 AND sellAt = 0 AND least = 0 AND most = 0 AND mch = 0 AND ways IS NULL
     ORDER BY sold DESC, id DESC LIMIT 40`,
  ).filter(({ stock }) => stock > 40);
  let above = [resident.id];
  let orders = 0;
  for (const [level, names] of team.entries())
    above = names.map((name, at) => {
      const since = 6 + at * 3 + level * 5;
      const headerimg = `/images/avatars/${(at % 8) + 1}.png`;
      const id = insert('accounts', { name, headerimg, registered: daysAgo(since) });
      insert('mall_referrals', { account: id, referrer: above[at % above.length]!, since: daysAgo(since) });
      const buyer = row<AccountRow>('SELECT * FROM accounts WHERE id = ?', id)!;
      // The last ones have only looked around so far.
      for (let bought = 0; bought < (at > names.length - 4 ? 0 : 3 - (at % 3)); bought++) {
        const days = since - 1 - bought * 2;
        buy(buyer, goods[orders % goods.length]!, 1 + (orders % 3), days, stages[orders % stages.length]!);
        orders++;
      }
      return id;
    });
});
