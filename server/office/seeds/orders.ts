import { addWeekly } from './periods';
import '../../mall/seeds/shopGoods';
import { addOrder, type OrderSeed, type SeedBuyer } from '../../mall/orders/orderSeeds';
import { newWaybillNumber } from '../../mall/orders/parcel';
import { type RefundRow } from '../../mall/refundRecords';
import { daysAgo } from '../../base/days';
import { courierCompanies } from '@/resources/mall/orders/parcel';
import { today } from '@/resources/mall/plugins/weeklyBuyDays';
import { insert, table } from '../../base/database';
import { addDays } from '@/resources/mall/goods/bookedDays';
import { APPROVED, EXCHANGE, REFUND_ONLY, RETURN } from '@/resources/mall/orders/refund';

/**
 * Buyers whose orders the simulated office doesn't handle, so that developers can do it in the app's office screens:
 * name, phone number, door, and the number of the picture.
 */
const neighbours = [
  ['周建国', '13800132290', '5号楼1单元302室', 6],
  ['许静怡', '13800137745', '2号楼3单元1501室', 5],
  ['秦岚', '13800136021', '8号楼1单元604室', 7],
  ['高志远', '13800139518', '1号楼2单元903室', 8],
  ['苏小满', '13800134476', '6号楼2单元201室', 3],
  ['罗秀英', '13800131183', '3号楼1单元102室', 1],
] as const;

/** An order whose age in days is set when it is added. */
type SeedWithoutAge = Omit<OrderSeed, 'days'>;

/** A list with one parcel, which has a list of its lines: only the first one of the order (0). */
const firstLineSent: OrderSeed['parcels'] = [[[0]]];

/**
 * Orders in each possible stage, the newest first. 'asked': the buyer asks to cancel the order. 'over': the order
 * can't be refunded any more. Two stages are for cash on delivery ('huodao'). 'toSend': the order isn't sent yet.
 * 'toPay': it is sent, and not paid yet.
 */
const ordersOfMall: SeedWithoutAge[] = [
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
const ordersOfFruitShop: SeedWithoutAge[] = [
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
const returnParcel = () => ({ express: courierCompanies[1]!, express_no: newWaybillNumber() });
/** The office has approved the request, and the buyer has sent the goods back, or brings them to the store. */
const onTheWayBack = { status: APPROVED, is_send: 1 } as const;

/**
 * Refund requests, one for each step that an office can take next. `way` is how the buyer got the goods: by post, or in
 * a store ('offline').
 */
const refundRequests = (): [way: 'express' | 'offline', refund: Partial<RefundRow>][] => [
  [
    'express',
    { type: REFUND_ONLY, goods_status: '已收到货', cause: '商品破损', remark: '盒子压扁了，里面坏了一半' },
  ],
  ['express', { type: RETURN, cause: '不想要了', remark: '家里又买了一份，没有拆封' }],
  ['express', { type: EXCHANGE, cause: '送来的不是我选的那一种' }],
  ['offline', { type: RETURN, cause: '质量问题', remark: '回家打开才发现' }],
  ['express', { type: RETURN, status: APPROVED, cause: '与描述不符' }],
  [
    'express',
    { ...onTheWayBack, ...returnParcel(), type: RETURN, cause: '质量问题', remark: '用了一次就坏了' },
  ],
  // `is_confirm` 1: the shop has received the returned goods.
  ['express', { ...onTheWayBack, ...returnParcel(), type: RETURN, is_confirm: 1, cause: '不想要了' }],
  ['express', { ...onTheWayBack, ...returnParcel(), type: EXCHANGE, cause: '有一处裂了，想换一件' }],
  ['offline', { ...onTheWayBack, type: EXCHANGE, cause: '拿错了口味' }],
];

/** The return address that buyers of the fruit shop were told. The shop's own list of addresses is still empty. */
const fruitShopAddress = JSON.stringify({
  refund_name: '方橙',
  refund_mobile: '13800000008',
  refund_remark: '',
  refund_address: '北京市东城区滨江街道滨江花园南门东侧3号',
});

/**
 * An order for each of the refund requests above, with one of `goods` in turn. `picture` belongs to the first request.
 * `returnAddress` is where buyers send the goods once the office has approved their request; if empty, to the usual
 * address of the shop.
 */
const ordersWithRefund = (goods: string[], picture: string, returnAddress: string) =>
  refundRequests().map(([way, refund], index): SeedWithoutAge => ({
    goods: { [goods[index % goods.length]!]: 1 },
    stage: 'received',
    way,
    parcels: way === 'express' ? firstLineSent : [],
    refund: {
      ...refund,
      back_to: refund.status === APPROVED && way === 'express' ? returnAddress : '',
      pic_list: JSON.stringify(index ? [] : [`/images/mall/goods/${picture}.png`]),
      asked_at: daysAgo((index + 1) * 0.2),
    },
  }));

/** Adds the buyers with their orders. The schema is empty, as they go into existing tables. */
table('', () => {
  const buyers = neighbours.map(([name, mobile, door, avatar]): SeedBuyer => {
    const account = insert('accounts', { name, headerimg: `/images/avatars/${avatar}.png` });
    // The simulated office doesn't handle the orders of users in this table.
    insert('mall_served', { account });
    return { account, name, mobile, door };
  });
  // An order with weekly deliveries, placed four days ago, for 128 yuan in all. The first delivery was due yesterday,
  // and isn't sent yet.
  addWeekly({ goods: { 每周鲜花: 1 }, days: 4, prices: [128_00] }, addDays(today(), -1), buyers[2]!);
  const ordersByShop = [
    [...ordersOfMall, ...ordersWithRefund(['长绒棉毛巾', '抱抱熊', '护眼台灯', '粗陶茶壶'], 'towels', '')],
    [
      ...ordersOfFruitShop,
      ...ordersWithRefund(['橙花蜂蜜', '小青柑茶', '高山脐橙'], 'orange-honey', fruitShopAddress),
    ],
  ];
  for (const orders of ordersByShop)
    orders
      // Orders with a refund request were placed some days earlier than all others.
      .map((seed, index) => ({ ...seed, days: seed.refund ? 4 + index / 5 : 0.01 + index / 4 }))
      // Adds the oldest order first, as ids ascend with the time.
      .reverse()
      .forEach((seed, index) => addOrder(seed, buyers[index % buyers.length]!));
});
