import { vi } from 'vitest';
import { person } from './person';
import { row, run } from '../server/base/database';
import { runDueJobs } from '../server/base/due';
import { settings } from '../server/base/settings';
import { points } from '../server/recycling/drop';
import type { OrderEntry, StorefrontOrder } from '@/resources/storefront/order';

/** A new order, as the server answers it. */
export type Made = Pick<StorefrontOrder, 'id' | 'payAble'>;

let phones = 0;

/**
 * A user who buys in the app's own shop by requests, without the app. Has an address, 500 points and a coupon: 10 yuan
 * off orders from 50 yuan.
 */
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
  const orderOf = async (id: number): Promise<StorefrontOrder> =>
    (await ask('/pointOrder/getOrderh', { id })).list[0];
  /** Begins a payment in the payment app. Answers its number, or the message of a refusal. */
  const billFor = async (...orderIds: number[]) => {
    const answer: string = await ask('/pay/zfbMallPay', { orderIds });
    return new URLSearchParams(answer).get('out_trade_no') ?? answer;
  };
  /** Confirms a payment in the payment app. Answers "paid", or the refusal. */
  const pay = async (no: string) => {
    const answer = await ask('/local/provider/pay', { no, provider: 'alipay' });
    return answer.code === 200 ? 'paid' : answer;
  };
  /** Orders the pieces of `skuIdMap` and pays for them, with points if the goods cost points. */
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

/**
 * Sets a price and a stock of three for goods without variants. `where` is an SQL condition; answers their SKU's id.
 */
export function stock(where: string, price: number) {
  const sql = `SELECT skus.id FROM skus JOIN goods ON goods.id = goods WHERE other = '[]' AND ${where}`;
  const { id } = row<{ id: number }>(sql)!;
  run('UPDATE skus SET activity = ?, kill = ?, count = 3 WHERE id = ?', price, price, id);
  return id;
}
/** The stock of a SKU. */
export const left = (sku: number) =>
  row<{ count: number }>('SELECT count FROM skus WHERE id = ?', sku)!.count;

/** Advances the clock by `time` ms, as if the server was off, and then runs all scheduled jobs that are due. */
export function sleep(time: number) {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + time });
  runDueJobs();
}

/**
 * The processor time that this process needs for a job, in ms: unlike the clock, it doesn't depend on other processes.
 */
export async function workFor(job: () => Promise<unknown>) {
  const start = process.cpuUsage();
  await job();
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1000;
}

/** Advances the clock until the simulated office has done this many steps. */
export function officeWorks(steps = 1) {
  for (; steps; steps--) sleep(settings.operatorDelay);
}
