import { watch } from 'vue';
import { isPaid, mallPayments, quiet } from './noted';
import { leftBefore, soon } from '@/components/base/notedPayments';
import { ABANDONED } from '@/core/actions';
import { asReceived } from '@/core/receivedRecord';
import { confirm as agree, hideLoading, showLoading, showModal } from '@/core/dialogs';
import { poll } from '@/core/poll';
import { withLogin } from '@/core/login';
import type { Page } from '@/core/ownPage';
import { stack, type Place } from '@/core/pages';
import {
  ask,
  mayBeProcessed,
  refusalText,
  reportNetworkFailure,
  isRefusal,
  type Refused,
} from '@/core/request';
import { overlaysAllowed } from '@/core/start';
import { phone } from '@/phone';
import type { Provider } from '@/phone/payment';
import {
  payFromBalance,
  paymentMethods,
  payOnDelivery,
  preparePayment,
  type PayData,
  type PaymentMethod,
  type ProviderOrder,
} from '@/resources/base/payment';
import { sentText } from '@/resources/base/format';
import { store } from '@/store';

const { payment } = store;
const cancelled = { errMsg: '支付取消' };
/** Ends the steps of a payment in whose place another one has come: whoever asked for it has heard. */
const replaced = { errMsg: ABANDONED };
/** The person wants to put money on the balance first: whoever asked for the payment leads there. */
export const toRecharge = { errMsg: ABANDONED };
/** The money may have gone, and the mall hasn't heard of it yet, or can't say. */
export const unconfirmed = { errMsg: '支付结果确认中，请稍后查看订单', isUnsure: true };
const isNothing = (amount?: number | string) => Number(amount ?? 0) === 0;

interface Wanted {
  /** The orders that it pays for, by what they cost together. */
  orderFor?: (amount: number | string) => Promise<number[] | undefined>;
  /** Where its result stands, for whoever has lost the page that would tell it; else that is among the orders. */
  result?: Place;
  /** Which of several orders it pays for. */
  subject?: string;
}

/** Pays a mall payment order. Resolves once it is paid, rejects when it isn't; which page follows is the caller's. */
export function pay(page: Page, id: number | string, { orderFor, result, subject }: Wanted = {}) {
  return new Promise<{ errMsg: string }>((resolve, reject) => {
    // Whoever has left the page that asks isn't shown the methods on another.
    if (page !== stack.top) return reject(leftBefore);
    overlaysAllowed.value = true;
    // What has led here would cover the methods.
    hideLoading();
    payment.$patch({ id, page: page.key, resolve, reject, payData: null, payType: null });
    Object.assign(payment, { result, subject, orders: undefined });
    void step(() => showMethods(orderFor));
  });
}

// One in whose place another has come is over with that, and so are all once somebody has logged out.
watch(
  () => payment.reject,
  (_, end) => end({ errMsg: ABANDONED }),
  { flush: 'sync' },
);

const close = () => payment.$patch({ showPayment: false, printPassword: false });

function fail(reason: unknown) {
  close();
  payment.reject(reason);
}

function succeed() {
  close();
  payment.resolve({ errMsg: '支付成功' });
}

/** Runs a step of the payment; what stops the step ends the payment as not paid, unless it is paid already. */
export const step = (run: () => Promise<unknown>) =>
  withLogin(run)
    .catch(async (error) => {
      if (!(error instanceof Error) || refusalText(error) === ABANDONED) throw error;
      // Only the answer may have got lost; or it was paid before, as on another phone.
      const isUnsure = mayBeProcessed(error);
      const { id } = payment;
      const asked = soon(poll(() => isPaid(id).catch(() => false), isUnsure ? 5 : 1));
      if (await busy('请求支付...', asked)) return succeed();
      if (isUnsure) throw unconfirmed;
      const errMsg = refusalText(error);
      if (!errMsg) reportNetworkFailure(error);
      throw { ...(error as Partial<Refused>).data, errMsg };
    })
    .catch((reason) => reason === replaced || fail(reason));

/** Tells later whether it is still this payment that somebody waits for. */
function awaited() {
  const { resolve } = payment;
  return () => payment.resolve === resolve;
}

/** Waits for something; a payment that another one has replaced meanwhile goes no further. */
async function wait<T>(answer: T | Promise<T>) {
  const isAwaited = awaited();
  await Promise.allSettled([answer]);
  if (!isAwaited()) throw replaced;
  return answer;
}

/** Waits for the mall while the person can't tap anything. */
export async function busy<T>(title: string, answer: Promise<T>) {
  const uncover = showLoading({ title, mask: true });
  try {
    return await wait(answer);
  } finally {
    uncover();
  }
}

/** Where the mall names none, it takes no money for this any more. */
const askMethods = (id: typeof payment.id) =>
  ask(paymentMethods, { id }, quiet).catch((error: unknown) => {
    if (isRefusal(error)) error.data.isRefused = true;
    throw error;
  });

async function showMethods(orderFor: Wanted['orderFor']) {
  const data = await busy('请求支付...', askMethods(payment.id));
  const free = isNothing(data.amount);
  // Until it is paid, the order waits among the others.
  payment.orders = orderFor && soon(orderFor(data.amount)).catch(() => undefined);
  stay();
  if (!free && !(await wait(mallPayments.mayGoOn()))) throw cancelled;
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
  // Whoever has no pay password is told so first.
  if (asksPassword(chosen) && !hasPassword(chosen)) return payment.$patch({ printPassword: true });
  close();
  void step(() => prepare(chosen.key));
}

const asksPassword = (method?: PaymentMethod) => Number(method?.is_open_pay_password) === 1;
export const hasPassword = (method?: PaymentMethod) => Number(method?.is_pay_password) === 1;

export const cancel = () => fail(cancelled);

export const navPay = () => fail(toRecharge);

/** Goes on with the password that has just been set, or without one. */
export function payFirstTime(pay_password: string) {
  close();
  return prepare('balance', pay_password);
}

async function prepare(payType: string, password?: string) {
  payment.payType = payType;
  const data = await busy('请求支付...', ask(preparePayment, { id: payment.id, pay_type: payType }, quiet));
  if (data.url) return callProvider('alipay', data.body ?? '');
  if (payType === 'balance') return callBranch(data, password);
  if (payType === 'huodao') return finish('提交中', ask(payOnDelivery, { id: payment.id }, quiet));
  return callPlatformPayment(data.miniPayRequest ?? data);
}

/** Nobody is asked on a page that wants no payment: whom a link has led elsewhere, or the way back, stays there. */
function stay() {
  const page = stack.top!;
  if (page.key !== payment.page) throw leftBefore;
  return page;
}

/** Takes money by such a road. Should this page get lost meanwhile, the app tells what has come of it. */
async function payBy(road: Parameters<typeof mallPayments.pay>[2]) {
  stay();
  const { id, result = ['pages/order/index/index', { status: 0 }] } = payment;
  const bill = { id, result, sum: payment.payData!.amount, orders: await wait(payment.orders) };
  const end = await wait(mallPayments.pay(stay(), bill, road, awaited()));
  if (end === 'paid') return succeed();
  if (end === 'unsure') throw unconfirmed;
  // Perhaps the mall has turned the money down: then it says why.
  await busy('确认支付结果...', soon(askMethods(id)));
  throw { errMsg: '支付失败' };
}

async function callBranch(data: PayData, password?: string) {
  // What is left out may be 0, or what the order asked for before.
  const { order_amount = payment.payData!.amount, balance_amount } = data;
  if (isNothing(order_amount)) return payByBalance();
  const question = `账户余额：${sentText(balance_amount)}，支付金额：${order_amount}`;
  stay();
  const agrees = await wait(agree(question, { title: '余额支付确认', subject: payment.subject }));
  stay();
  if (!agrees) throw cancelled;
  const balance = payment.payData!.list.find(({ key }) => key === 'balance');
  if (password !== undefined || !asksPassword(balance)) return payByBalance(password);
  payment.$patch({ showPayment: true, printPassword: true });
}

export async function payByBalance(pay_password = '') {
  close();
  const is_need_pay_password = Number(Boolean(pay_password));
  const take = () => ask(payFromBalance, { id: payment.id, pay_password, is_need_pay_password }, quiet);
  if (isNothing(payment.payData!.amount)) return finish('支付中', take());
  await payBy(() => busy('支付中', take()).then(() => 'paid'));
}

async function finish(doing: string, paying: Promise<unknown>) {
  await busy(doing, paying);
  succeed();
}

async function callPlatformPayment(order: ProviderOrder) {
  if (order.body) return callProvider('alipay', order.body);
  if (order.pay_type !== 'app') throw { errMsg: '暂不支持此支付方式' };
  const { appid, noncestr, package: kind, partnerid, prepayid, timestamp, sign } = asReceived(order);
  const params = { appid, noncestr, package: kind, partnerid, prepayid, timestamp, sign };
  return callProvider('wxpay', JSON.stringify(params));
}

const orByBalance = () =>
  payment.payData!.list.some(({ key, disabled }) => key === 'balance' && !disabled) ? '，或使用余额' : '';

async function callProvider(provider: Provider, orderInfo: string) {
  await payBy((later) =>
    phone.requestPayment(provider, orderInfo, later).catch((why) => {
      throw typeof why === 'string' ? { errMsg: why + orByBalance() } : why;
    }),
  );
}

// Who has left the page for good pays no more.
watch(
  () => payment.showPayment && !stack.pages.some(({ key }) => key === payment.page),
  (isGone) => isGone && fail(leftBefore),
);
