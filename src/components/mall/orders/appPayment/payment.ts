import { watch } from 'vue';
import { isPaid, mallPayments, quiet } from './noted';
import { LEFT } from '@/core/actions';
import { asTold } from '@/core/asTold';
import { confirm as agree, hideLoading, showLoading, showModal } from '@/core/dialogs';
import { listen } from '@/core/events';
import { keepAsking } from '@/core/keepAsking';
import { withLogin } from '@/core/login';
import { acting, pageInFront, stack, type Place } from '@/core/pages';
import { ask, cameToNothing, mayBeDone, refusalText, Refused, saysNo } from '@/core/request';
import { settled } from '@/core/start';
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
import { orderDetail } from '@/resources/mall/orders/order';
import { store } from '@/store';

const { payment } = store;
const cancelled = { errMsg: '支付取消' };
/** Ends the steps of a payment in whose place another one has come: whoever asked for it has heard. */
const replaced = { errMsg: LEFT };
/** The person wants to put money on the balance first: whoever asked for the payment leads there. */
export const toRecharge = { errMsg: LEFT };
/** The money may have gone, and the mall hasn't heard of it yet, or can't say. */
export const unconfirmed = { errMsg: '支付结果确认中，请稍后查看订单', isUnsure: true };
const isNothing = (amount?: number | string) => Number(amount ?? 0) === 0;

interface Wanted {
  orderFor?: typeof payment.orderFor;
  /** Where its result stands, for whoever has lost the page that would tell it; else that is among the orders. */
  result?: Place;
}

/** Pays a mall payment order. Resolves once it is paid, rejects when it isn't; which page follows is the caller's. */
export function pay(id: number | string, { orderFor, result }: Wanted = {}) {
  return new Promise<{ errMsg: string }>((resolve, reject) => {
    const page = pageInFront();
    // Whoever has left the page that asks isn't shown the methods on another.
    if (acting.length && !acting.some((one) => one === page)) return reject({ errMsg: LEFT });
    // One that still waits on another page is over with that.
    fail({ errMsg: LEFT });
    settled.value = true;
    // What has led here would cover the methods.
    hideLoading();
    payment.$patch({ id, orderFor, page: page?.key, resolve, reject, payData: null, payType: null });
    payment.result = result;
    void step(showMethods);
  });
}

const close = () => payment.$patch({ showPayment: false, printPassword: false });

function fail(reason: unknown) {
  close();
  mallPayments.leave(String(payment.id));
  payment.reject(reason);
}

function succeed() {
  close();
  mallPayments.forget(String(payment.id));
  payment.resolve({ errMsg: '支付成功' });
}

/** Whether the money has gone all the same. */
const paidAfterAll = (times: number) => {
  const { id } = payment;
  return busy(
    '请求支付...',
    keepAsking(() => isPaid(id), times),
  );
};

/** Runs a step of the payment; what stops the step ends the payment as not paid, unless it is paid already. */
export const step = (run: () => Promise<unknown>) =>
  withLogin(run).catch(async (error) => {
    if (error === replaced) return;
    if (!(error instanceof Error)) return fail(error);
    const refusal = refusalText(error);
    const { data } = error as Partial<Refused>;
    // What got lost on its way may still arrive.
    const isUnsure = mayBeDone(error);
    await paidAfterAll(isUnsure ? 5 : 1).then(
      (paid) => {
        if (paid) return succeed();
        fail(isUnsure ? unconfirmed : { ...data, errMsg: refusal || '支付失败' });
      },
      // A mall that doesn't take this question leaves it to its orders to tell.
      (unsure) => {
        if (unsure === replaced) return;
        // Of a network that is down the person has been told.
        const isTold = !(unsure instanceof Refused);
        if (isUnsure && !isTold) return fail(unconfirmed);
        fail({ ...data, isUnsure, errMsg: refusal || (isTold ? '' : '支付失败') });
      },
    );
  });

/** Waits for something; a payment that another one has replaced meanwhile goes no further. */
async function wait<T>(answer: Promise<T>) {
  const { resolve } = payment;
  await Promise.allSettled([answer]);
  if (payment.resolve !== resolve) throw replaced;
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
    if (saysNo(error)) error.data.isRefused = true;
    throw error;
  });

async function showMethods() {
  const answers = Promise.all([askMethods(payment.id), mallPayments.doubts()]);
  const [data, agreesToPay] = await busy('请求支付...', answers);
  const free = isNothing(data.amount);
  if (!free && agreesToPay) await agreed(agreesToPay);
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
  if (pageInFront()?.key !== payment.page) throw { errMsg: LEFT };
}

async function agreed(question: () => Promise<boolean>) {
  stay();
  if (await wait(question())) return;
  stay();
  throw cancelled;
}

/** The app tells what has come of it, should this page get lost from now on. */
function note() {
  const { id, payData, result = ['pages/order/index/index', { status: 0 }] } = payment;
  const { amount } = payData!;
  return !isNothing(amount) && mallPayments.note(String(id), amount, result);
}

async function callBranch(data: PayData, password?: string) {
  // What is left out may be 0, or what the order asked for before.
  const { order_amount = payment.payData!.amount, balance_amount } = data;
  if (isNothing(order_amount)) return payByBalance();
  const question = `账户余额：${sentText(balance_amount)}，支付金额：${order_amount}`;
  await agreed(() => agree(question, { title: '余额支付确认' }));
  const balance = payment.payData!.list.find(({ key }) => key === 'balance');
  if (password !== undefined || !asksPassword(balance)) return payByBalance(password);
  payment.$patch({ showPayment: true, printPassword: true });
}

export async function payByBalance(pay_password = '') {
  close();
  const { id } = payment;
  const is_need_pay_password = Number(Boolean(pay_password));
  const again = note();
  const paying = ask(payFromBalance, { id, pay_password, is_need_pay_password }, quiet);
  paying.catch((error) => cameToNothing(error, again) && mallPayments.forget(String(id)));
  await finish('支付中', paying);
}

async function finish(doing: string, paying: Promise<unknown>) {
  await busy(doing, paying);
  succeed();
}

async function callPlatformPayment(order: ProviderOrder) {
  if (order.body) return callProvider('alipay', order.body);
  if (order.pay_type !== 'app') throw { errMsg: '暂不支持此支付方式' };
  const { appid, noncestr, package: kind, partnerid, prepayid, timestamp, sign } = asTold(order);
  const params = { appid, noncestr, package: kind, partnerid, prepayid, timestamp, sign };
  return callProvider('wxpay', JSON.stringify(params));
}

const orByBalance = () =>
  payment.payData!.list.some(({ key, disabled }) => key === 'balance' && !disabled) ? '，或使用余额' : '';

/**
 * Whatever the provider's sheet says, the mall knows whether it is paid; it hears of it from the provider, maybe late.
 * Where the mall doesn't take the question, an order that was paid says it, and else the sheet's word counts.
 */
async function callProvider(provider: Provider, orderInfo: string) {
  stay();
  const { id, orderFor, payData } = payment;
  // As long as the sheet is open, the order still waits among the others.
  const order = orderFor?.(payData!.amount).catch(() => undefined);
  const again = note();
  const said = await wait(
    phone.requestPayment(provider, orderInfo).then(
      () => ({ paid: true, times: 10, reason: unconfirmed }),
      (why: unknown) => {
        if (Object(why).isUnsure) return { paid: undefined, times: 10, reason: unconfirmed };
        // Nobody was asked for money.
        const isAsked = typeof why !== 'string';
        if (!again) mallPayments[isAsked ? 'decline' : 'forget'](String(id));
        if (!isAsked) throw { errMsg: why + orByBalance() };
        return { paid: false, times: 2, reason: { errMsg: '支付失败' } };
      },
    ),
  );
  const isOrderPaid = async (id: number) => Boolean((await ask(orderDetail, { id }, quiet)).detail.is_pay);
  const answer = keepAsking(() => isPaid(id, quiet), said.times)
    .catch(async (error: unknown) => {
      if (!saysNo(error)) throw error;
      const paid = said.paid !== false && (await order);
      return paid ? keepAsking(() => isOrderPaid(paid), said.times) : said.paid;
    })
    .catch(() => {
      // Neither the network nor a login that has run out says that nobody has paid: the payment app isn't opened again.
      throw said.reason;
    });
  if (await busy('确认支付结果...', answer)) return succeed();
  if (said.paid !== false) throw unconfirmed;
  if (!again) mallPayments.forget(String(id));
  // Perhaps the mall has turned the money down: then it says why.
  await busy('确认支付结果...', askMethods(id));
  throw said.reason;
}

// Whoever logs out pays no more, nor does who has left the page for good.
const leave = () => fail({ errMsg: LEFT });
listen('loggedOut', leave);
watch(
  () => payment.showPayment && !stack.pages.some(({ key }) => key === payment.page),
  (isGone) => isGone && leave(),
);
