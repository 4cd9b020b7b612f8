/*
 * Builds order lines and unpaid orders from sample values, and lets the caller replace fields
 * through `more`, which is spread last and so wins over the samples. Lines are made first and then
 * handed to the order as `detail`. Both builders draw their ids from one counter. The order's
 * totals are fixed samples: they aren't summed from the lines, so a caller who needs them to agree
 * must pass them.
 */
import type { MallOrder, OrderLine } from '@/resources/mall/orders/order';

/**
 * Raised before each use, so the first id is 1. An order built after two lines gets id 3, and its
 * `order_no` ends in 13.
 */
let id = 0;

/** A line of an order, with sample values. */
export function lineOf(
  name: string,
  picture: string,
  price: string,
  more: Partial<OrderLine> = {},
): OrderLine {
  const cover_pic = `/images/mall/goods/${picture}.png`;
  // The goods and the line share this one array: a change made in place through one shows in the
  // other.
  const attr_list = [{ attr_group_name: '规格', attr_name: '默认' }];
  return {
    id: ++id,
    goods_info: {
      name,
      pic_url: cover_pic,
      page_url: '/pages/goods/goods?id=1',
      attr_list,
      goods_attr: { id, name, cover_pic, pic_url: '' },
      num: 1,
      price,
      custom_currency: [],
    },
    goods_type: 'goods',
    num: 1,
    total_price: price,
    total_original_price: price,
    attr_list,
    form_id: 0,
    form_data: [],
    is_show_apply_refund: false,
    ...more,
  };
}

/** An unpaid order, with sample values. */
export const orderOf = (detail: OrderLine[], more: Partial<MallOrder> = {}): MallOrder => ({
  id: ++id,
  order_no: `20261224102900${id + 10}`,
  created_at: '2026-12-24 10:29:00',
  status: 0,
  status_text: '待付款',
  new_status: 0,
  is_pay: 0,
  pay_type: 1,
  send_type: 0,
  send_type_text: '快递',
  is_show_send_type: 1,
  is_send: 0,
  is_confirm: 0,
  is_sale: 0,
  cancel_status: 0,
  action_status: { is_show_comment: 0 },
  sign: '',
  goods_type: 'goods',
  plugin_data: {},
  composition_list: [],
  total_goods_original_price: '129.00',
  express_price: '8.00',
  member_deduction_price_count: '0.00',
  integral_deduction_price: '0.00',
  coupon_discount_price: '0.00',
  full_reduce_price: '0.00',
  back_price: '0.00',
  total_pay_price: '137.00',
  rest_auto_cancel_time: 1700,
  name: '林晓梅',
  mobile: '13800000001',
  address: '滨江街道中心大街37号滨江花园3号楼2单元1102室',
  city_name: '',
  city_mobile: '',
  delivery_config: { explain: '' },
  remark: '',
  platform: '邻里商城',
  customization_status: 0,
  btn_name: '',
  type_data: { ecard: [] },
  order_form: [],
  detail,
  detailExpress: [],
  detailExpressRelation: [],
  ...more,
});
