import { confirm as agree, hideLoading, showLoading, showModal, showToast } from '@/core/dialogs';
import { openPage, replacePage } from '@/core/pages';
import { accepted, type Answer } from '@/core/request';
import { phone } from '@/phone';
import type { Provider } from '@/phone/payment';
import {
  getPayData,
  getPayments,
  payFromBalance,
  payOnDelivery,
  type PayData,
  type PaymentMethod,
  type ProviderOrder,
} from '@/resources/mall/payment';
import { store } from '@/store';
import { TO_RECHARGE } from '@/store/payment';

const { payment } = store;
const ORDERS = 'pages/order/index/index';
const cancelled = { errMsg: '支付取消' };
const isNothing = (amount?: number | string) => Number(amount) === 0;

/**
 * Pays a mall payment order. Resolves once it is paid, rejects when it isn't. The payment providers' roads
 * never settle: they end on the order list.
 */
export function pay(id: number | string) {
  return new Promise<{ errMsg: string }>((resolve, reject) => {
    close();
    payment.$patch({ id, resolve, reject, payData: null, payType: null });
    void step(showMethods);
  });
}

const close = () => payment.$patch({ showPayment: false, printPassword: false });

function fail(reason: unknown) {
  close();
  payment.reject(reason);
}

/** Runs a step of the payment; what stops the step ends the payment as not paid. */
export const step = (run: () => Promise<unknown>) => run().catch(fail);

/** Waits for something; a payment that another one has replaced meanwhile goes no further. */
async function wait<T>(answer: Promise<T>) {
  const { resolve } = payment;
  try {
    return await answer;
  } finally {
    if (payment.resolve !== resolve) await new Promise(() => {});
  }
}

/** Asks the mall while the person can't tap anything. */
export async function ask<T>(title: string, answer: Promise<Answer<T>>) {
  showLoading({ title, mask: true });
  try {
    return await wait(answer);
  } catch (failure) {
    throw typeof failure === 'string' ? failure : { ...(failure as object), errMsg: messageOf(failure) };
  } finally {
    hideLoading();
  }
}

const messageOf = (failure: unknown) => (failure as { msg?: string }).msg || '';

async function showMethods() {
  const data = accepted(await ask('请求支付...', getPayments(payment.id)));
  const free = isNothing(data.amount);
  const list = data.list.map((method) => ({
    ...method,
    checked: free ? method.key === 'balance' : Boolean(method.checked),
  }));
  payment.$patch({ payData: { ...data, list }, showPayment: !free });
  if (free) await prepare('balance');
}

export function checkPayType(chosen: PaymentMethod) {
  if (!chosen.disabled) payment.payData!.list.forEach((method) => (method.checked = method === chosen));
}

export function confirm() {
  // The panel is on its way out after the first tap.
  if (!payment.showPayment) return;
  const chosen = payment.payData!.list.find((method) => method.checked);
  if (!chosen) return showModal({ title: '提示', content: '请选择支付方式', showCancel: false });
  close();
  void step(() => prepare(chosen.key));
}

export const cancel = () => fail(cancelled);

/** Leaves the payment to put money on the balance. */
export function navPay() {
  fail({ errMsg: TO_RECHARGE });
  void openPage('pages/balance/recharge');
}

async function prepare(payType: string) {
  payment.payType = payType;
  const data = accepted(await ask('请求支付...', getPayData(payment.id, payType)));
  if (data.url) return callProvider('alipay', data.body ?? '');
  if (payType === 'balance') return callBranch(data);
  if (payType === 'huodao') return finish(await ask('提交中', payOnDelivery(payment.id)));
  return callPlatformPayment(data.miniPayRequest ?? data);
}

async function callBranch({ order_amount, balance_amount }: PayData) {
  if (isNothing(order_amount)) return payByBalance();
  const question = `账户余额：${balance_amount}，支付金额：${order_amount}`;
  if (!(await wait(agree(question, { title: '余额支付确认' })))) throw cancelled;
  const balance = payment.payData!.list.find(({ key }) => key === 'balance');
  if (Number(balance?.is_open_pay_password) !== 1) return payByBalance();
  payment.$patch({ showPayment: true, printPassword: true });
}

export async function payByBalance(pay_password = '', is_need_pay_password = 0) {
  close();
  finish(await ask('支付中', payFromBalance(payment.id, pay_password, is_need_pay_password)));
}

function finish({ code, msg }: Answer) {
  if (code !== 0) throw { errMsg: msg };
  payment.resolve({ errMsg: '支付成功' });
}

async function callPlatformPayment(order: ProviderOrder) {
  if (order.body) return callProvider('alipay', order.body);
  if (order.pay_type !== 'app') throw { errMsg: '暂不支持此支付方式' };
  const { appid, noncestr, package: kind, partnerid, prepayid, timestamp, sign } = order;
  const params = { appid, noncestr, package: kind, partnerid, prepayid, timestamp, sign };
  return callProvider('wxpay', JSON.stringify(params));
}

/** Whether it is paid is the mall's to know, and its order list shows it. */
async function callProvider(provider: Provider, orderInfo: string) {
  await wait(phone.requestPayment(provider, orderInfo)).catch(() => showToast({ title: '支付失败' }));
  void replacePage(ORDERS);
}
