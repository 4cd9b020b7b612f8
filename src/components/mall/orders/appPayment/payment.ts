import { watch } from 'vue';
import { isPaid, mallPayments, quiet } from './noted';
import { LEFT_BEFORE_PAYMENT, waitBriefly } from '@/components/base/notedPayments';
import { ABANDONED } from '@/core/actions';
import { asReceived } from '@/core/receivedRecord';
import { confirm as askUser, hideLoading, showLoading, showModal } from '@/core/dialogs';
import { poll } from '@/core/poll';
import { withLogin } from '@/core/login';
import type { Page } from '@/core/ownPage';
import { stack, type PageToOpen } from '@/core/pages';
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
import { amountAsSent } from '@/resources/base/format';
import { store } from '@/store';

/**
 * Payments in the mall. `store.payment` is the pending payment: there is one at a time. Its steps are:
 *
 * 1. `pay` starts the payment, and `showMethods` opens the sheet with the payment methods (`appPayment.vue`).
 * 2. The sheet's button calls `confirm`, and `startPayment` has the mall prepare a payment with the chosen method.
 * 3. The user pays. From the balance: `confirmBalancePayment` asks for the payment password (`PasswordPad.vue`), and
 *    `payByBalance` charges. With a payment app: `payWithProvider` opens it. On delivery: the mall only has to accept.
 * 4. `succeed` or `fail` settles the promise of `pay`.
 *
 * All calls here are `quiet`: if the network fails, `runStep` first asks the mall whether the order is paid, and only
 * then tells the user.
 */
const { payment } = store;

// The reasons why a payment ends without success. The user sees the text in `errMsg`; for `ABANDONED` there is no
// message. `LEFT_BEFORE_PAYMENT` is another such reason: the user has left the page.

/** The user has closed the payment methods, or has answered a question with "no". */
const cancelled = { errMsg: '支付取消' };
/** Ends the remaining steps of a payment that another one has replaced. The promise of `pay` is already rejected. */
const replaced = { errMsg: ABANDONED };
/** The user wants to recharge the balance first: the caller of `pay` opens that page. */
export const toRecharge = { errMsg: ABANDONED };
/** The payment may have succeeded, but the mall hasn't confirmed it yet, or can't answer. */
export const unconfirmed = { errMsg: '支付结果确认中，请稍后查看订单', isUnsure: true };
const isZero = (amount?: number | string) => Number(amount ?? 0) === 0;

interface PaymentOptions {
  /**
   * Finds the ids of the orders that the user is about to pay, by their total price. The ids are noted with the
   * payment: if its result is unknown, the app can ask the mall about these orders.
   */
  findOrders?: (amount: number | string) => Promise<number[] | undefined>;
  /** The page that shows the result, in case the current page is closed before that; by default the list of orders. */
  result?: PageToOpen;
  /** Names the order in the dialogs, if the user could mean several. */
  subject?: string;
}

/**
 * Lets the user pay a payment order of the mall. Resolves once it is paid, and rejects if it isn't; the caller opens
 * the next page.
 */
export function pay(page: Page, id: number | string, { findOrders, result, subject }: PaymentOptions = {}) {
  return new Promise<{ errMsg: string }>((resolve, reject) => {
    // If the user has left the page that asks for the payment, don't show the methods on another one.
    if (page !== stack.top) return reject(LEFT_BEFORE_PAYMENT);
    // While the app is starting, pages mount no sheets. The user waits for this one: allow sheets from now on.
    overlaysAllowed.value = true;
    // The loading message of the step before would cover the methods.
    hideLoading();
    payment.$patch({ id, page: page.key, resolve, reject, payData: null, payType: null });
    Object.assign(payment, { result, subject, orders: undefined });
    void runStep(() => showMethods(findOrders));
  });
}

// Another payment, or a logout, puts a new `reject` into the store: end the payment to which the former one belongs.
watch(
  () => payment.reject,
  (_, rejectFormer) => rejectFormer({ errMsg: ABANDONED }),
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

/**
 * Runs a step of the payment. If the step fails, the payment fails with it, unless the mall says that the order is
 * already paid.
 */
export const runStep = (run: () => Promise<unknown>) =>
  withLogin(run)
    .catch(async (error) => {
      // Only a failed request leaves a doubt, and its reason is an `Error`. All other reasons are final: records such
      // as `cancelled`, and errors with the text `ABANDONED`, as after the user has left the page.
      if (!(error instanceof Error) || refusalText(error) === ABANDONED) throw error;
      // Perhaps only the answer was lost, or the order was paid before, as on another phone: asks the mall, for ten
      // seconds at most.
      const isUnsure = mayBeProcessed(error);
      const { id } = payment;
      const maxPolls = isUnsure ? 5 : 1;
      const paidAfterAll = waitBriefly(poll(() => isPaid(id).catch(() => false), maxPolls));
      if (await withLoading('请求支付...', paidAfterAll)) return succeed();
      if (isUnsure) throw unconfirmed;
      const errMsg = refusalText(error);
      if (!errMsg) reportNetworkFailure(error);
      // The data of a refusal may name the page to open instead (`result_page_url`).
      throw { ...(error as Partial<Refused>).data, errMsg };
    })
    .catch((reason) => reason === replaced || fail(reason));

/** Returns a function that tells whether this payment is still the pending one: another payment may replace it. */
function trackPending() {
  const { resolve } = payment;
  return () => payment.resolve === resolve;
}

/** Waits for an answer. Ends the step if another payment has replaced this one meanwhile. */
async function waitFor<T>(answer: T | Promise<T>) {
  const isPending = trackPending();
  await Promise.allSettled([answer]);
  if (!isPending()) throw replaced;
  return answer;
}

/** Waits for an answer of the mall, with a loading message that blocks all taps. */
export async function withLoading<T>(title: string, answer: Promise<T>) {
  const uncover = showLoading({ title, mask: true });
  try {
    return await waitFor(answer);
  } finally {
    uncover();
  }
}

/**
 * Loads the payment methods. If the mall refuses to name them, it no longer accepts a payment for this order:
 * `isRefused` tells that to the caller of `pay`.
 */
const loadMethods = (id: typeof payment.id) =>
  ask(paymentMethods, { id }, quiet).catch((error: unknown) => {
    if (isRefusal(error)) error.data.isRefused = true;
    throw error;
  });

async function showMethods(findOrders: PaymentOptions['findOrders']) {
  const data = await withLoading('请求支付...', loadMethods(payment.id));
  const isFree = isZero(data.amount);
  // Find the orders before they are paid: `findOrders` searches the unpaid ones.
  payment.orders = findOrders && waitBriefly(findOrders(data.amount)).catch(() => undefined);
  requirePage();
  if (!isFree && !(await waitFor(mallPayments.confirmDespiteEarlierPayment()))) throw cancelled;
  const list = data.list.map((method) => ({
    ...method,
    checked: isFree ? method.key === 'balance' : Boolean(method.checked),
  }));
  payment.$patch({ payData: { ...data, list }, showPayment: !isFree });
  // Without an amount, there is nothing to choose: the mall books the payment as one from the balance.
  if (isFree) await startPayment('balance');
}

/** Selects a payment method. */
export function selectMethod(chosen: PaymentMethod) {
  if (!chosen.disabled) payment.payData!.list.forEach((method) => (method.checked = method === chosen));
}

/** Pays with the selected method. */
export function confirm() {
  // This is a second tap: after the first one, the sheet is already closing.
  if (!payment.showPayment) return;
  const chosen = payment.payData!.list.find((method) => method.checked);
  if (!chosen) return showModal({ title: '提示', content: '请选择支付方式', showCancel: false });
  // `PasswordPad.vue` (`printPassword`) first asks users without a payment password whether they want to set one. All
  // others type theirs later, in `confirmBalancePayment`.
  if (needsPassword(chosen) && !hasPassword(chosen)) return payment.$patch({ printPassword: true });
  close();
  void runStep(() => startPayment(chosen.key));
}

const needsPassword = (method?: PaymentMethod) => Number(method?.is_open_pay_password) === 1;
export const hasPassword = (method?: PaymentMethod) => Number(method?.is_pay_password) === 1;

export const cancel = () => fail(cancelled);

/** Ends the payment, so that the user can recharge the balance. */
export const leaveToRecharge = () => fail(toRecharge);

/** Pays from the balance with the password that was just set, or without one. */
export function startBalancePayment(pay_password: string) {
  close();
  return startPayment('balance', pay_password);
}

/**
 * Prepares the payment with the method `payType`, and carries it out. `password` is the payment password, or empty if
 * the user pays without one; if it is undefined, the user is asked for it.
 */
async function startPayment(payType: string, password?: string) {
  payment.payType = payType;
  const data = await withLoading(
    '请求支付...',
    ask(preparePayment, { id: payment.id, pay_type: payType }, quiet),
  );
  // With a `url`, the mall wants the order to be paid with Alipay, whatever the user has chosen.
  if (data.url) return payWithProvider('alipay', data.body ?? '');
  if (payType === 'balance') return confirmBalancePayment(data, password);
  // Payment on delivery (货到付款).
  if (payType === 'huodao') return finish('提交中', ask(payOnDelivery, { id: payment.id }, quiet));
  // Some servers wrap the data for the payment app in `miniPayRequest`.
  return openPaymentApp(data.miniPayRequest ?? data);
}

/**
 * Answers the page that has asked for the payment. Ends the payment if the user is on another page by now, through a
 * link or "back".
 */
function requirePage() {
  const page = stack.top!;
  if (page.key !== payment.page) throw LEFT_BEFORE_PAYMENT;
  return page;
}

type PaymentChannel = Parameters<typeof mallPayments.pay>[2];
/**
 * Charges the user through a channel, such as a payment app. The attempt is noted: if this page is closed meanwhile, or
 * another payment replaces this one (`trackPending`), the app tells the user the result later.
 */
async function payThrough(channel: PaymentChannel) {
  requirePage();
  // `status` 0: all orders.
  const { id, result = ['pages/order/index/index', { status: 0 }] } = payment;
  const bill = { id, result, sum: payment.payData!.amount, orders: await waitFor(payment.orders) };
  const outcome = await waitFor(mallPayments.pay(requirePage(), bill, channel, trackPending()));
  if (outcome === 'paid') return succeed();
  if (outcome === 'unsure') throw unconfirmed;
  // Ask for the payment methods again: if the mall has refused the payment, it refuses this, too, and says why.
  await withLoading('确认支付结果...', waitBriefly(loadMethods(id)));
  throw { errMsg: '支付失败' };
}

/** Pays from the balance, once the user has confirmed it and typed the payment password, if one is needed. */
async function confirmBalancePayment(data: PayData, password?: string) {
  // If the mall sends no amount here, use the one that came with the payment methods.
  const { order_amount = payment.payData!.amount, balance_amount } = data;
  if (isZero(order_amount)) return payByBalance();
  const question = `账户余额：${amountAsSent(balance_amount)}，支付金额：${order_amount}`;
  requirePage();
  const isConfirmed = await waitFor(askUser(question, { title: '余额支付确认', subject: payment.subject }));
  requirePage();
  if (!isConfirmed) throw cancelled;
  const balance = payment.payData!.list.find(({ key }) => key === 'balance');
  if (password !== undefined || !needsPassword(balance)) return payByBalance(password);
  // Opens `PasswordPad.vue`, which charges the balance once the password is right.
  payment.$patch({ showPayment: true, printPassword: true });
}

/** Charges the balance. The password is empty if none is needed. */
export async function payByBalance(pay_password = '') {
  close();
  const is_need_pay_password = Number(Boolean(pay_password));
  const charge = () => ask(payFromBalance, { id: payment.id, pay_password, is_need_pay_password }, quiet);
  // No money is sent, so there is no attempt to note.
  if (isZero(payment.payData!.amount)) return finish('支付中', charge());
  await payThrough(() => withLoading('支付中', charge()).then(() => 'paid'));
}

/** Ends the payment with success once the mall has accepted it. */
async function finish(title: string, acceptance: Promise<unknown>) {
  await withLoading(title, acceptance);
  succeed();
}

/** Opens the payment app for which the mall has prepared `order`. */
async function openPaymentApp(order: ProviderOrder) {
  if (order.body) return payWithProvider('alipay', order.body);
  if (order.pay_type !== 'app') throw { errMsg: '暂不支持此支付方式' };
  // The rest is an order for WeChat Pay. Its signature (`sign`) only fits the values as the mall has sent them.
  const { appid, noncestr, package: packageValue, partnerid, prepayid, timestamp, sign } = asReceived(order);
  const params = { appid, noncestr, package: packageValue, partnerid, prepayid, timestamp, sign };
  return payWithProvider('wxpay', JSON.stringify(params));
}

/** Added to the message if this phone can't pay with a payment app. */
const balanceHint = () =>
  payment.payData!.list.some(({ key, disabled }) => key === 'balance' && !disabled) ? '，或使用余额' : '';

/**
 * Opens a payment app with the text of the order. If that app hasn't answered when the user is back, `reportLater` gets
 * its answer later.
 */
async function payWithProvider(provider: Provider, orderInfo: string) {
  await payThrough((reportLater) =>
    phone.requestPayment(provider, orderInfo, reportLater).catch((reason) => {
      // A text says why this phone can't pay that way.
      throw typeof reason === 'string' ? { errMsg: reason + balanceHint() } : reason;
    }),
  );
}

// If the page is closed while it shows the payment methods, the payment ends. Later steps check this by `requirePage`.
watch(
  () => payment.showPayment && !stack.pages.some(({ key }) => key === payment.page),
  (isClosed) => isClosed && fail(LEFT_BEFORE_PAYMENT),
);
