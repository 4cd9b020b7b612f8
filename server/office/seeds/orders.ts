import { addWeekly } from './periods';
import '../../mall/seeds/shopGoods';
import { addOrder, type OrderSeed, type SeedBuyer } from '../../mall/orders/orderSeeds';
import { waybill } from '../../mall/orders/parcel';
import type { RefundRow } from '../../mall/refundRecords';
import { daysAgo } from '../../base/days';
import { courierCompanies } from '@/resources/mall/orders/parcel';
import { today } from '@/resources/mall/plugins/weeklyBuyDays';
import { insert, table } from '../../base/database';
import { addDays } from '@/resources/mall/goods/bookedDays';

/** Buyers of orders that the simulated office leaves alone: they wait for a person in the office. */
const neighbours = [
  ['周建国', '13800132290', '5号楼1单元302室', 6],
  ['许静怡', '13800137745', '2号楼3单元1501室', 5],
  ['秦岚', '13800136021', '8号楼1单元604室', 7],
  ['高志远', '13800139518', '1号楼2单元903室', 8],
  ['苏小满', '13800134476', '6号楼2单元201室', 3],
  ['罗秀英', '13800131183', '3号楼1单元102室', 1],
] as const;

type Waiting = Omit<OrderSeed, 'days'>;

/** One parcel with the first line of the order. */
const firstLineSent: OrderSeed['parcels'] = [[[0]]];

/** Orders in each possible state, the newest first. */
const ofMall: Waiting[] = [
  { goods: { 粗陶茶壶: 1 }, stage: 'unpaid' },
  { goods: { 枣花蜂蜜: 1, 粗陶茶壶: 1, 长绒棉毛巾: 2 }, stage: 'paid', remark: '晚上七点后在家' },
  { goods: { 护眼台灯: 1, 抗风长柄伞: 1 }, stage: 'paid', parcels: firstLineSent },
  { goods: { 竹浆卷纸: 2 }, stage: 'toSend', road: 'huodao', freight: 8_00 },
  { goods: { 手工三鲜水饺: 1 }, stage: 'paid', way: 'offline' },
  { goods: { 鲜活基围虾: 1 }, stage: 'paid', way: 'city', freight: 5_00 },
  { goods: { 老字号五仁酥饼: 1 }, stage: 'asked' },
  { goods: { 双层便当盒: 1 }, stage: 'toPay', road: 'huodao', freight: 8_00, parcels: firstLineSent },
  { goods: { 桂花香薰蜡烛: 1 }, stage: 'sent', parcels: firstLineSent },
  { goods: { 茉莉花茶: 1 }, stage: 'received', parcels: firstLineSent },
  { goods: { 每日坚果大罐装: 1 }, stage: 'over', parcels: firstLineSent },
  { goods: { 郁金香: 1 }, stage: 'closed' },
];
const ofFruitShop: Waiting[] = [
  { goods: { 车厘子: 1 }, stage: 'unpaid' },
  { goods: { 高山脐橙: 1, 蓝莓四盒: 2 }, stage: 'paid', remark: '不要太软的' },
  { goods: { 青苹果: 2, 橙花蜂蜜: 1 }, stage: 'paid', parcels: firstLineSent },
  { goods: { 探望果篮: 1 }, stage: 'paid', way: 'offline' },
  { goods: { 糖炒板栗: 2 }, stage: 'asked' },
  { goods: { 雪花香梨: 1 }, stage: 'sent', parcels: firstLineSent },
  { goods: { 小青柑茶: 1 }, stage: 'received', parcels: firstLineSent },
  { goods: { 橙花蜂蜜: 1 }, stage: 'over', parcels: firstLineSent },
  { goods: { 无籽葡萄: 1 }, stage: 'closed' },
];

/** The parcel in which a buyer has returned goods. */
const returnParcel = () => ({ express: courierCompanies[1]!, express_no: waybill() });
/** The office has accepted the application, and the buyer has sent the goods back, or brings them to the store. */
const agreed = { status: 2, is_send: 1 } as const;

/**
 * Applications for refunds, one for each step that an office can take, and how the goods had reached the buyer. `type`
 * is 1 for a return, 2 for an exchange, 3 for money only; `status` 2 is an accepted application.
 */
const requests = (): [way: 'express' | 'offline', refund: Partial<RefundRow>][] => [
  ['express', { type: 3, goods_status: '已收到货', cause: '商品破损', remark: '盒子压扁了，里面坏了一半' }],
  ['express', { type: 1, cause: '不想要了', remark: '家里又买了一份，没有拆封' }],
  ['express', { type: 2, cause: '送来的不是我选的那一种' }],
  ['offline', { type: 1, cause: '质量问题', remark: '回家打开才发现' }],
  ['express', { type: 1, status: 2, cause: '与描述不符' }],
  ['express', { ...agreed, ...returnParcel(), type: 1, cause: '质量问题', remark: '用了一次就坏了' }],
  ['express', { ...agreed, ...returnParcel(), type: 1, is_confirm: 1, cause: '不想要了' }],
  ['express', { ...agreed, ...returnParcel(), type: 2, cause: '有一处裂了，想换一件' }],
  ['offline', { ...agreed, type: 2, cause: '拿错了口味' }],
];

/** The return address that buyers were given, although the shop's list of addresses is still empty. */
const returnAddress = JSON.stringify({
  refund_name: '方橙',
  refund_mobile: '13800000008',
  refund_remark: '',
  refund_address: '北京市东城区滨江街道滨江花园南门东侧3号',
});

const ordersWithRefund = (goods: string[], picture: string, back_to: string) =>
  requests().map(([way, refund], at): Waiting => ({
    goods: { [goods[at % goods.length]!]: 1 },
    stage: 'received',
    way,
    parcels: way === 'express' ? firstLineSent : [],
    refund: {
      ...refund,
      back_to: refund.status === 2 && way === 'express' ? back_to : '',
      pic_list: JSON.stringify(at ? [] : [`/images/mall/goods/${picture}.png`]),
      asked_at: daysAgo((at + 1) * 0.2),
    },
  }));

table('', () => {
  const buyers = neighbours.map(([name, mobile, door, face]): SeedBuyer => {
    const account = insert('accounts', { name, headerimg: `/images/avatars/${face}.png` });
    insert('mall_served', { account });
    return { account, name, mobile, door };
  });
  // The first of these deliveries is due to be sent.
  addWeekly({ goods: { 每周鲜花: 1 }, days: 4, prices: [128_00] }, addDays(today(), -1), buyers[2]!);
  const all = [
    [...ofMall, ...ordersWithRefund(['长绒棉毛巾', '抱抱熊', '护眼台灯', '粗陶茶壶'], 'towels', '')],
    [
      ...ofFruitShop,
      ...ordersWithRefund(['橙花蜂蜜', '小青柑茶', '高山脐橙'], 'orange-honey', returnAddress),
    ],
  ];
  for (const orders of all)
    orders
      .map((seed, at) => ({ ...seed, days: seed.refund ? 4 + at / 5 : 0.01 + at / 4 }))
      .reverse()
      .forEach((seed, at) => addOrder(seed, buyers[at % buyers.length]!));
});
