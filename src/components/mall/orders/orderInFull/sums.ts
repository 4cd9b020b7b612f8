import { moneyText, amountAsSent } from '@/resources/base/format';
import { deliveriesOf, type MallOrder } from '@/resources/mall/orders/order';
import { saleEntry } from '@/resources/mall/sale';

/** A part of an order's price: its label, and the amount as text, which is empty for 0. */
export type Sum = [label: string, amount: string];

/** A part that reduces the price: "-￥5.00". If `value` is negative, it raises the price: "+￥5.00". */
function deductionOf(label: string, value: number | string): Sum {
  const sign = { '1': '-￥', '-1': '+￥', '0': '' }[Math.sign(Number(value))]!;
  return [label, sign && sign + String(value).replace('-', '')];
}
/** A discount, or false if the order has none of this kind. */
const discount = (label: string, value: string) => Number(value) > 0 && deductionOf(label, value);

/** The freight as text. If each of several deliveries costs freight, it is "￥6.00x4期". */
function freightText(order: MallOrder) {
  // The number of deliveries with freight; missing if it is paid once for the whole order.
  const { freights } = deliveriesOf(order) ?? {};
  if (!freights) return `￥${amountAsSent(order.express_price)}`;
  const freightPerDelivery = Number(order.express_price) / freights;
  // `moneyText` writes this calculated amount with two decimals; `amountAsSent` leaves a server's text as it is.
  return `￥${moneyText(freightPerDelivery)}${freightPerDelivery ? `x${freights}期` : ''}`;
}

/** The parts of an order's price. Some sales only show the total: then there are none. */
export function sumsOf(order: MallOrder): Sum[] {
  if (saleEntry(order.sign)?.orders?.onlyTotal) return [];
  const { exchange_count, price_name, discount_list = [] } = order.plugin_data;
  // Goods of some sales also cost a second currency, such as points: `exchange_count` is the amount in it.
  const isExchanged = typeof exchange_count === 'number';
  const sums: (Sum | false)[] = [
    isExchanged && exchange_count > 0 && [`兑换${price_name}`, String(exchange_count)],
    // For offices the price of the goods may come in `total_goods_price`.
    [
      isExchanged ? '兑换金额' : '商品总价',
      `￥${amountAsSent(order.total_goods_original_price ?? order.total_goods_price)}`,
    ],
    // Codes ("ecard") and payments at a counter ("scan_code_pay") have no freight.
    ['goods', 'form-goods'].includes(order.goods_type) && ['运费', freightText(order)],
    discount('会员折扣', order.member_deduction_price_count),
    discount('积分抵扣', order.integral_deduction_price),
    discount('优惠券抵扣', order.coupon_discount_price),
    // The sale's own discounts. Negative values are surcharges.
    ...discount_list.map(({ label, value }) => deductionOf(label, value)),
    discount('满减优惠', order.full_reduce_price),
    // `back_price`: the shop has changed the price after the order; positive if it was reduced.
    Number(order.back_price || 0) !== 0 && deductionOf('订单改价', order.back_price),
  ];
  return sums.filter((sum) => sum !== false);
}
