import '../earning/agent';
import { findGoods, goodsToPick } from '../goods/goods';
import { submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { requestCancellation, acceptCancellation, finishOrder, handOver } from '../orders/orderSteps';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { insert, row, run, table } from '../../base/database';
import { mallMoney, completePayment } from '../../base/payments';
import { daysAgo } from '../../base/days';
import { centsOf } from '@/resources/base/format';
import { distributorRates } from '@/resources/mall/earning/rates';

/**
 * Three levels of users: those whom the demo resident has brought to the mall, those whom these have brought, and so
 * on. The resident earns commission on their purchases. Each entry has a name, the number of the user's picture, the
 * days since they joined, the number of their purchases, and about how many yuan of commission these have brought.
 */
const team = [
  `橙子妈妈 5 6 6 128.6, 老周爱下厨 6 15 11 96.2, 三号楼小陈 4 24 4 35.8, 许阿姨 3 32 9 74, 南门修车老吴 8 46 2 12.5, 琳琳 1 58 3 21.4,
   安安 7 66 0 0, 顾老师 1 69 4 206, 小满爸爸 2 73 2 108, 阿宽 2 78 1 72, 爱跑步的小董 4 81 3 162, 豆豆奶奶 3 85 4 193,
   七楼的猫 7 88 1 41, 老韩 6 93 3 179, 小鹿 7 97 2 98, 陆医生 8 101 5 267, 晨晨妈 5 104 5 242, 大刘 8 110 3 137, 苗苗 7 113 1 66,
   吉他手阿飞 8 118 1 20, 方老师 1 122 4 189, 汤圆 7 127 0 0, 九号院老谢 6 131 4 229, 小乔 1 136 2 123, 阿杰 2 140 2 81,
   卖花的小周 5 144 3 168, 团团妈 1 149 4 212, 老顾 6 153 1 37, 小北 4 158 3 131, 丁师傅 8 162 4 185, 木棉 5 167 2 92,
   阿青 1 171 3 144, 石榴 7 176 0 0, 何阿婆 3 180 3 156, 晚风 5 185 2 78`,
  `江边的风 2 3 1 9, 圆圆 7 9 1 7, 老马识途 6 18 1 21, 一粒米 1 26 1 8, 夏天 4 35 1 34, 石头 8 41 1 19, 卷卷 5 52 1 12,
   冬冬妈妈 1 60 2 42, 胖虎 4 67 1 24, 小树 4 75 0 0, 茶茶 7 83 2 37, 阿布 2 96 1 11, 老梁 6 108 1 26, 橘子汽水 5 119 1 31`,
  `木木 4 12 1 3, 潇潇 1 29 1 6, 一只小羊 7 44 1 4`,
].map((level) =>
  level.split(/,\s+/).map((person) => {
    const [name = '', picture, ...numbers] = person.split(' ');
    const [joinedDaysAgo = 0, orders = 0, yuan = 0] = numbers.map(Number);
    const headerimg = `/images/avatars/${picture}.png`;
    return { name, headerimg, joinedDaysAgo, orders, commission: centsOf(yuan) };
  }),
);

/** Members of the team who are distributors themselves. */
const distributors = ['老周爱下厨', '许阿姨', '顾老师', '大刘'];

/** The days from an order until it is finished: then nothing can be returned, and its commission can be paid out. */
const DAYS_TO_FINISH = 6.5;
const DAYS_TO_RECEIVE = 3;
/** The stage of an order that was placed `days` ago. */
export const stageAfter = (days: number) =>
  days > DAYS_TO_FINISH ? 'finished' : days > DAYS_TO_RECEIVE ? 'received' : 'paid';
/**
 * `cashOnPickup`: the buyer will pay when picking the order up. `returned`: the buyer has cancelled the order, and got
 * the money back.
 */
type Stage = ReturnType<typeof stageAfter> | 'unpaid' | 'cashOnPickup' | 'returned';

interface Purchase {
  buyer: AccountRow;
  /** How many days ago the order was placed. */
  days: number;
  /** The approximate price, in cents. */
  cents: number;
  stage: Stage;
}

/** Further orders of some members, which haven't brought any commission yet, or whose commission was taken back. */
const ordersWithoutCommission: Record<string, Pick<Purchase, 'stage' | 'days'>> = {
  三号楼小陈: { stage: 'unpaid', days: 0.002 }, // 3 minutes ago: unpaid orders are soon closed
  许阿姨: { stage: 'cashOnPickup', days: 0.1 },
  琳琳: { stage: 'returned', days: 1.4 },
};

/**
 * What a simulated neighbour can buy in a shop: one, two or three pieces of the same goods, with their price. Leaves
 * out goods with special conditions, such as a minimum number, and kinds that are nearly sold out.
 */
export const offers = (mch = 0) =>
  findGoods(
    `type = 'goods' AND onShelf = 1 AND negotiable = 0 AND sellAt = 0 AND least = 0 AND most = 0 AND mch = ? AND ways IS NULL ORDER BY id`,
    mch,
  ).flatMap((goods) => {
    const { id, attr } = goodsToPick(goods);
    const kind = attr.find(({ stock }) => stock > 5);
    return (kind ? [1, 2, 3] : []).map((num) => ({
      mch,
      line: { id, goods_attr_id: kind!.id, num },
      cents: centsOf(kind!.price) * num,
    }));
  });

/** Adds an order for one of the `offers`, as if it had been placed `days` ago, and takes it to its stage. */
export function addPastOrder(
  { buyer, days, stage }: Omit<Purchase, 'cents'>,
  { mch, line }: ReturnType<typeof offers>[number],
) {
  // An ordinary order, without a sale (''), that the buyer picks up at a store.
  const form = { list: [{ mch_id: mch, send_type: 'offline', goods_list: [line] }] };
  const payment = submit(buyer, orderFormOf({ ...form, name: buyer.name, mobile: '13900002468' }), '');
  const { id } = row<{ id: number }>('SELECT max(id) AS id FROM mall_orders')!;
  run('UPDATE mall_orders SET created_at = ? WHERE id = ?', daysAgo(days), id);
  if (stage === 'unpaid') return;
  if (stage === 'returned') {
    // The buyer pays from the balance, which has to be filled first.
    mallMoney.change(buyer.id, payment.amount, '余额充值');
    completePayment(payment, 'balance');
    requestCancellation(id, { cause: '不想要了', remark: '', mobile: '', image_list: [] });
    return acceptCancellation(id);
  }
  completePayment(payment, stage === 'cashOnPickup' ? 'huodao' : 'wxpay');
  // The seeds' stock and numbers sold already include these past orders: undoes the changes by this one. Unpaid and
  // returned orders (above) don't need that: closing an order undoes them anyway.
  run('UPDATE mall_attrs SET stock = stock + ? WHERE id = ?', line.num, line.goods_attr_id);
  run('UPDATE mall_goods SET sold = sold - ? WHERE id = ?', line.num, line.id);
  if (stage === 'paid' || stage === 'cashOnPickup') return;
  handOver(id);
  if (stage === 'finished') finishOrder(id);
  // Backdates the commissions. From the order on they were in the purse for pending money, and once the order was
  // finished, they moved to the `free` one, from which users can have them paid out. The entry that took them out of
  // the pending purse has the `reason` 'free'.
  run(
    "UPDATE purse_log SET at = iif(kind LIKE '% free' OR reason = 'free', ?, ?) WHERE reference = ?",
    daysAgo(days - DAYS_TO_FINISH),
    daysAgo(days),
    `order ${id}`,
  );
}

/** Adds the team and its orders. The schema is empty, as they go into existing tables. */
table('', () => {
  /** Makes a user a distributor since `days` ago; `level` is an index of `distributorRates`. */
  const addDistributor = ({ id: account, name, phone }: AccountRow, level: number, days: number) =>
    insert('mall_distributors', {
      account,
      status: 1, // accepted
      level,
      name,
      mobile: phone ?? '',
      applied_at: daysAgo(days),
      answered_at: daysAgo(days),
    });
  const resident = accountByPhone(demo.resident)!;
  const tenant = accountByPhone(demo.tenant)!;
  const residentLevel = 1;
  addDistributor(resident, residentLevel, 190);
  // The demo tenant belongs to the team, too, but buys nothing here.
  insert('mall_referrals', { account: tenant.id, referrer: resident.id, since: daysAgo(40) });

  const purchases: Purchase[] = [];
  /** The members of the team's level above, who have brought those of the present level. */
  let referrers = [resident.id];
  for (const [teamLevel, people] of team.entries())
    referrers = people.map(({ name, headerimg, joinedDaysAgo, orders, commission }, index) => {
      const since = daysAgo(joinedDaysAgo);
      const id = insert('accounts', { name, headerimg, registered: since });
      insert('mall_referrals', { account: id, referrer: referrers[index % referrers.length]!, since });
      const buyer = row<AccountRow>('SELECT * FROM accounts WHERE id = ?', id)!;
      if (distributors.includes(name)) addDistributor(buyer, 0, joinedDaysAgo - 5);
      // The sum of purchases that brings this commission: rates are in hundredths of a percent.
      const spent = (commission * 10_000) / distributorRates[residentLevel]!.rates[teamLevel]!;
      for (let order = 0; order < orders; order++) {
        // Spreads the orders evenly over the time since the user has joined.
        const days = joinedDaysAgo * (1 - (order + 0.3) / orders);
        purchases.push({ buyer, days, cents: spent / orders, stage: stageAfter(days) });
      }
      if (name in ordersWithoutCommission)
        purchases.push({ buyer, cents: 60_00, ...ordersWithoutCommission[name]! });
      return id;
    });

  const mallOffers = offers();
  const oldestFirst = purchases.sort((one, other) => other.days - one.days);
  for (const [index, purchase] of oldestFirst.entries()) {
    const nearestPriceFirst = mallOffers.toSorted(
      (one, other) => Math.abs(one.cents - purchase.cents) - Math.abs(other.cents - purchase.cents),
    );
    // Takes turns among the four nearest, so that not all buy the same goods.
    addPastOrder(purchase, nearestPriceFirst[index % 4]!);
  }
});
