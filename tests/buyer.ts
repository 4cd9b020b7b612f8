import { vi } from 'vitest';
import { person } from './person';
import { row, run } from '../server/base/database';
import { wait } from '../server/base/due';
import { settings } from '../server/base/settings';
import { points } from '../server/recycling/drop';
import type { OrderEntry, PointOrder } from '@/resources/storefront/order';

export type Made = Pick<PointOrder, 'id' | 'payAble'>;

let phones = 0;

/** Somebody who buys without the app, and has an address, 500 points and a coupon: 10 yuan off 50. */
export async function newBuyer() {
  const phone = `136${String(++phones).padStart(8, '0')}`;
  const { id, ask, heard } = person(phone);
  const coupon = row<{ id: number }>('SELECT id FROM coupons WHERE withAmount = 5000')!.id;
  await ask('/recycle/addAddress', { userName: '林晓梅', phone, detailed: '和平路36号' });
  await ask('/coupon/getUserGoodsCoupon', { id: coupon });
  points.change(id, 500, '新居民注册奖励');
  const [{ id: address }] = await ask('/recycle/address', {});

  const order = (...entries: object[]): Promise<Made[]> => ask('/pointOrder/addOrders', entries);
  const entry = (skuIdMap: object, more: Partial<OrderEntry> = {}) => ({
    addressId: address,
    couponId: '' as const,
    shopUser: 1,
    shopId: 1,
    skuIdMap,
    remark: '',
    cart: false,
    ...more,
  });
  const orderOf = async (id: number): Promise<PointOrder> =>
    (await ask('/pointOrder/getOrderh', { id })).list[0];
  /** Opens a bill, as the phone's payment app gets it, or answers why not. */
  const billFor = async (...orderIds: number[]) => {
    const told: string = await ask('/pay/zfbMallPay', { orderIds });
    return new URLSearchParams(told).get('out_trade_no') ?? told;
  };
  /** What the payment app says once the person has confirmed. */
  const pay = async (no: string) => {
    const told = await ask('/local/provider/pay', { no, provider: 'alipay' });
    return told.code === 200 ? 'paid' : told;
  };
  /** Orders some pieces and pays for them, with points if they cost such. */
  const buy = async (skuIdMap: object, more?: Partial<OrderEntry>) => {
    const [{ id }] = (await order(entry(skuIdMap, more))) as [Made];
    const bill = await billFor(id);
    if (bill === '该订单需要用积分支付') await ask('/pointOrder/payOrder', { id });
    else await pay(bill);
    return { id, bill };
  };
  return { id, phone, ask, heard, address, coupon, order, entry, orderOf, billFor, pay, buy };
}
export type Buyer = Awaited<ReturnType<typeof newBuyer>>;

/** Puts three pieces of some goods without specs on the shelf, at this price. */
export function stock(where: string, price: number) {
  const sql = `SELECT skus.id FROM skus JOIN goods ON goods.id = goods WHERE other = '[]' AND ${where}`;
  const { id } = row<{ id: number }>(sql)!;
  run('UPDATE skus SET activity = ?, kill = ?, count = 3 WHERE id = ?', price, price, id);
  return id;
}
export const left = (sku: number) =>
  row<{ count: number }>('SELECT count FROM skus WHERE id = ?', sku)!.count;

/** Time passes in which the server is off; then it does what has fallen due. */
export function sleep(time: number) {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + time });
  wait();
}

/** How long this process works for a job, in milliseconds: what others do on the machine meanwhile doesn't count. */
export async function workFor(job: () => Promise<unknown>) {
  const begun = process.cpuUsage();
  await job();
  const { user, system } = process.cpuUsage(begun);
  return (user + system) / 1000;
}

/** The back office takes its next steps. */
export function officeWorks(steps = 1) {
  for (; steps; steps--) sleep(settings.operatorDelay);
}
