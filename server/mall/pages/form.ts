import { addOrderOnlyGoods } from '../goods/goods';
import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { payReward, rewardFor, undoReward, type Reward } from '../people/rewards';
import { forms } from '../seeds/forms';
import { themeNow } from './config';
import { cardOffer } from '../people/card';
import { rewardCoupon } from '../people/coupon';
import { memberLevels } from '../member';
import { keepUploadedFiles } from '../ownFiles';
import { findOrder } from '../orderRecords';
import { sentFormSeeds } from '../seeds/sentForms';
import { templates } from '../seeds/mallPages';
import { accountByPhone, demo, onAccountsMerged, type AccountRow } from '../../base/accountRecords';
import { sendCode, consumeSmsCode } from '../../base/smsCode';
import { answer, doOnce, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { scheduleJob, onJob } from '../../base/due';
import { limitAndOffset } from '../../base/paging';
import { settings } from '../../base/settings';
import { id, list, maybe, paging, phoneNumber, text } from '../../base/shapes';
import { daysAgo } from '../../base/days';
import { centsText, dateText, timeChange, timeOf } from '@/resources/base/format';
import type { FormEntry } from '@/resources/mall/pages/form';
import {
  checkForm,
  isOn,
  valuesFrom,
  type FormItem,
  type PhoneValue,
} from '@/resources/mall/pages/formField';
import {
  daysIn,
  formCents,
  isLimited,
  parseTypedPrice,
  optionOf,
  stockOf,
  type FormButton,
} from '@/resources/mall/pages/formPrice';
import { evaluateForm } from '@/resources/mall/pages/formRules';
import { gameNames, games } from '@/resources/mall/plugins/prizeGames';
import {
  formResult,
  sendForm,
  sendFormCode,
  sentForm,
  sentForms,
  type FormDefinition,
  type FormSubmission,
} from '@/resources/mall/pages/submission';

/**
 * Forms that the mall's operator has put onto pages: users fill them in and send them. A form can sell something, such
 * as a course in several options; it then has to be paid by an order.
 */

/** A form that a user has filled in and sent. */
export interface SubmissionRow {
  id: number;
  account: number;
  form: number;
  /** The entries as JSON. */
  form_data: string;
  /** The index of the chosen option, the number of pieces, and their price in cents. */
  choice: number;
  pieces: number;
  cents: number;
  /** 1: the form was sent completely: it is free, or was paid. Until then no list shows it. */
  counts: 0 | 1;
  /** 1: it has brought a reward. */
  rewarded: 0 | 1;
  /** The order by which it is paid. */
  order_id: number | null;
  /** The office's answer; empty until then. */
  reply: string;
  created_at: string;
}

// `mall_form_options` has the stock of each option that a form sells; `choice` is the option's index. An order needs
// goods, so each form that sells something has some in `mall_form_goods`, which no list shows.
table(
  `CREATE TABLE mall_form_options (
    form INTEGER NOT NULL, choice INTEGER NOT NULL, stock INTEGER NOT NULL CHECK (stock >= 0),
    PRIMARY KEY (form, choice)
  );
  CREATE TABLE mall_form_goods (
    form INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES mall_goods, attr INTEGER NOT NULL REFERENCES mall_attrs
  );
  CREATE TABLE mall_submissions (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, form INTEGER NOT NULL,
    form_data TEXT NOT NULL, choice INTEGER NOT NULL, pieces INTEGER NOT NULL, cents INTEGER NOT NULL,
    counts INTEGER NOT NULL, rewarded INTEGER NOT NULL DEFAULT 0,
    order_id INTEGER REFERENCES mall_orders, reply TEXT NOT NULL DEFAULT '',
    created_at TEXT NOT NULL
  );
  CREATE INDEX mall_submissions_of ON mall_submissions (account, created_at);`,
  () => {
    for (const [form, { name, cover, list }] of Object.entries(forms)) {
      const button = buttonSettings(list);
      if (!isOn(button.is_pay)) continue;
      // 'much': the form sells several options, each with a price and a stock. Otherwise the button itself has them.
      const stocks = button.pay_status === 'much' ? button.pay_price_list : [button];
      stocks.forEach(({ stock_num }, choice) =>
        insert('mall_form_options', { form: Number(form), choice, stock: stock_num }),
      );
      const goods = addOrderOnlyGoods({
        name,
        unit: button.goods_unit,
        cover: `/images/mall/goods/${cover}.png`,
      });
      // 0: the stock and the price are those of the form's options.
      const attr = insert('mall_attrs', { goods, options: '[]', stock: 0, price: 0 });
      insert('mall_form_goods', { form: Number(form), goods, attr });
    }
    const account = accountByPhone(demo.resident)!.id;
    // Forms that the demo resident has sent some `days` ago.
    for (const { form, days, replied, entries } of sentFormSeeds)
      insert('mall_submissions', {
        account,
        form,
        form_data: JSON.stringify(entries),
        choice: 0,
        pieces: 1,
        cents: 0,
        counts: 1,
        reply: (replied && forms[form]!.reply) ?? '',
        created_at: daysAgo(days),
      });
  },
);

/**
 * The settings of the button that sends a form. They also say what the form sells, and at which price. `is_pay`: it
 * sells something. `has_stock`: users can choose the number of pieces.
 */
const buttonSettings = (list: FormItem[]) => list.find(({ id }) => id === 'button')!.data as FormButton;

/**
 * The pieces left of an option that is booked by the day, for each day on which some are taken. `stock` is the number
 * for a day without bookings. Submissions with an unpaid order count, too, until that order is closed.
 */
function stockByDay(form: number, choice: number, stock: number) {
  const left: Record<string, number> = {};
  const today = dateText(new Date());
  for (const submission of rows<SubmissionRow>(
    'SELECT * FROM mall_submissions WHERE form = ? AND choice = ? AND (counts = 1 OR order_id IS NOT NULL)',
    form,
    choice,
  ))
    for (const day of takenDays(submission))
      if (day >= today) left[day] = (left[day] ?? stock) - submission.pieces;
  return left;
}

/** The settings of a form's button, with the present stock of each option. */
function buttonWithStock(form: number): FormButton {
  const button = buttonSettings(forms[form]!.list);
  const options = rows<{ choice: number; stock: number }>(
    'SELECT * FROM mall_form_options WHERE form = ?',
    form,
  );
  const isFree = !options.length;
  if (isFree) return button;
  const stockFields = (index: number) => {
    const { stock: stock_num } = options.find(({ choice }) => choice === index)!;
    const isBookedByDay = isOn(button.has_calendar);
    return { stock_num, ...(isBookedByDay && { left_on: stockByDay(form, index, stock_num) }) };
  };
  const sold = row<{ goods: number; attr: number }>('SELECT * FROM mall_form_goods WHERE form = ?', form)!;
  return {
    ...button,
    ...(button.pay_status === 'much'
      ? { pay_price_list: button.pay_price_list.map((one, index) => ({ ...one, ...stockFields(index) })) }
      : stockFields(0)),
    goods: { id: sold.goods, attrs: [], attr_id: sold.attr },
  };
}

/** A form as the page that shows it needs it. */
export const definitionOf = (form: number, page_id: number): FormDefinition => ({
  form_id: form,
  page_id,
  template_message_list: [`form-${form}`],
  list: forms[form]!.list.map((item) =>
    item.id === 'button' ? { ...item, data: buttonWithStock(form) } : item,
  ),
});

/** The index of the page that shows a form. The pages' categories don't matter for this, so they aren't looked up. */
export const pageOf = (form: number) =>
  templates({ theme: themeNow(), category: () => 0 }).findIndex(({ tabs }) =>
    Object.values(tabs).some((parts) => parts.some(({ id, data }) => id === 'form' && data.form === form)),
  );

/** A user's answer to one field of a form, as the app sends it. */
const fieldAnswer = v.object({ key: text(40), label: text(200), value: maybe(v.unknown()) });
/**
 * A sent form: `form_list_id` is the form's id, `new_price` a price that the user has typed, `new_index` the index of
 * the chosen option, and `key` the idempotency key. (`id()` reads any whole number.)
 */
const submissionInput = v.object({
  form_list_id: id(),
  page_id: id(),
  form_data: list(fieldAnswer, 300),
  new_price: maybe(text(20)),
  new_index: maybe(id()),
  key: maybe(text(100)),
});

const entriesOf = ({ form_data }: SubmissionRow) => JSON.parse(form_data) as FormEntry[];

/** The days booked by a submission; empty if the form isn't booked by the day. */
const takenDays = (submission: SubmissionRow) =>
  daysIn(buttonSettings(forms[submission.form]!.list), entriesOf(submission));

/**
 * Takes pieces of the option that a submission has chosen out of the stock, and answers whether there were enough. A
 * number below 0 returns pieces. For options booked by the day, only checks the number: the submissions themselves tell
 * which days are taken (`stockByDay`). This submission doesn't count there yet, as it is neither ordered nor confirmed.
 */
export function takeOptions(submission: SubmissionRow, pieces: number) {
  const { form, choice } = submission;
  if (!isLimited(buttonSettings(forms[form]!.list))) return true;
  const days = takenDays(submission);
  if (days.length) return pieces <= stockOf(buttonWithStock(form), choice, days);
  const sql = 'UPDATE mall_form_options SET stock = stock - ? WHERE form = ? AND choice = ? AND stock >= ?';
  return run(sql, pieces, form, choice, pieces).changes > 0;
}

/**
 * The chosen option, the number of pieces and their price; refuses what isn't available. `price` is what the user has
 * typed, if the form lets them choose the price.
 */
function chosenOption(
  button: FormButton,
  entries: FormEntry[],
  buttonValue: unknown,
  choice: number,
  price: string,
) {
  if (!isOn(button.is_pay)) return { choice: 0, pieces: 1, cents: 0 };
  if (button.pay_status === 'much' && !optionOf(button, choice)) throw new Refusal('请选择');
  // The app sends the number of pieces as the value of the form's button, `{ num }`, which isn't checked yet.
  const num = isOn(button.has_stock) ? Number(Object(buttonValue).num) : 1;
  if (!Number.isInteger(num) || num < 1 || num > 9999) throw new Refusal('数量有误');
  if (num > stockOf(button, choice)) throw new Refusal('库存不足');
  const typedPrice = parseTypedPrice(price);
  if (typedPrice && !isOn(button.pay_update)) throw new Refusal('价格不能修改');
  const days = daysIn(button, entries);
  if (num > stockOf(button, choice, days)) throw new Refusal('所选日期已约满，请改选其他日期');
  return {
    choice,
    pieces: num,
    cents: formCents(button, { choice, pieces: num, days, changed: typedPrice }),
  };
}

// This calls `doOnce` itself, in place of the usual handling of idempotency keys (`once`): SMS codes have to be checked
// before its transaction, so that a wrong code is counted even though the form is refused.
answer({ ...sendForm, once: false }, submissionInput, ({ asked, user }) =>
  doOnce(
    user.id,
    asked,
    () => saveSubmission(user, asked),
    () => checkCodes(asked.form_data),
  ),
);

/** Checks and stores a form that a user has sent. */
function saveSubmission(user: AccountRow, asked: v.InferOutput<typeof submissionInput>) {
  const { form_list_id: form, page_id, form_data, new_price, new_index } = asked;
  const seed = forms[form];
  if (!seed || pageOf(form) !== page_id) throw new Refusal('表单不存在', 404);
  const button = buttonWithStock(form);
  if (isOn(button.time_status) && timeOf(button.time_at) < Date.now()) throw new Refusal('活动已结束');
  const entries = checkAnswers(user, form, seed.list, form_data);
  const buttonValue = form_data.find(({ key }) => key === 'button')?.value;
  const { choice, pieces, cents } = chosenOption(button, entries, buttonValue, new_index, new_price);
  const option = optionOf(button, choice);
  const boughtOption = {
    title: option?.title ?? button.pay_title,
    pay_price: option?.pay_price ?? button.pay_price,
    attr_key: option?.key ?? '',
    num: pieces,
    is_pay: Number(button.is_pay),
  };
  entries.push({ key: 'button', label: button.title, value: boughtOption, required: 0 });
  const submission = insert('mall_submissions', {
    account: user.id,
    form,
    form_data: JSON.stringify(entries),
    choice,
    pieces,
    cents,
    counts: 0,
    created_at: timeChange(Date.now()),
  });
  if (!cents) {
    // Free options are taken from the stock now, paid ones with their order.
    if (isOn(button.is_pay) && !takeOptions(findSubmission(submission)!, pieces))
      throw new Refusal('库存不足');
    confirmSubmission(submission);
  }
  // `form_id` is the id of the submission here, not of the form.
  return { form_id: submission, is_pay: cents ? (1 as const) : (0 as const) };
}

// SMS codes that confirm a phone number in a form. They are valid for this form only, not for a login.
table(`CREATE TABLE mall_form_codes (
  id TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, form INTEGER NOT NULL, mobile TEXT NOT NULL
);`);
const smsCodeKey = (mobile: string) => `${mobile}#form`;

// `index` is the position of the field for the phone number in the form.
answer(
  sendFormCode,
  v.object({ mobile: phoneNumber(), form_id: id(), index: id() }),
  ({ asked: { mobile, form_id, index }, user }) => {
    if (forms[form_id]?.list[index]?.id !== 'phone') throw new Refusal('表单不存在', 404);
    const refused = sendCode(smsCodeKey(mobile));
    if (refused) throw new Refusal(refused, 429);
    const validate_code_id = randomUUID();
    insert('mall_form_codes', { id: validate_code_id, account: user.id, form: form_id, mobile });
    return { validate_code_id, msg: '验证码已发送' };
  },
);

/** Refuses a wrong SMS code before the form is checked, so that each wrong guess is counted. */
function checkCodes(answers: Pick<FormEntry, 'key' | 'value'>[]) {
  for (const { key, value } of answers) {
    if (key !== 'phone') continue;
    // The value isn't checked yet: `Object` makes a missing one an empty record.
    const { mobile, check } = Object(value) as Partial<PhoneValue>;
    const keepCode = true;
    const wrong = mobile && consumeSmsCode(smsCodeKey(String(mobile)), String(check), keepCode);
    if (wrong) throw new Refusal(wrong);
  }
}

/** Uses up the SMS code of a phone number; if the form is refused afterwards, the code stays valid. */
function confirmNumber(user: AccountRow, form: number, { mobile, id, check }: PhoneValue) {
  const known = row(
    'SELECT 1 FROM mall_form_codes WHERE id = ? AND account = ? AND form = ? AND mobile = ?',
    id,
    user.id,
    form,
    mobile,
  );
  const wrong = known ? consumeSmsCode(smsCodeKey(mobile), check) : '请重新获取验证码';
  if (wrong) throw new Refusal(wrong);
}

/**
 * Checks a user's answers by the form's own fields and options, and refuses them for the same reasons as the page.
 * Returns the valid answers as the entries to be stored.
 */
function checkAnswers(
  user: AccountRow,
  form: number,
  items: FormItem[],
  answers: Pick<FormEntry, 'key' | 'label' | 'value'>[],
) {
  // Files that weren't uploaded to this server become empty.
  const receivedValues = keepUploadedFiles(items, valuesFrom(items, answers));
  // `[]`: no rules by which an answer hides other fields. Only the forms of goods have such rules.
  const { values, hidden } = evaluateForm(items, [], receivedValues);
  const { entries, faults, first: firstWrongField } = checkForm(items, values, { hidden });
  if (firstWrongField !== undefined) throw new Refusal(faults.get(firstWrongField)!);
  for (const { key, value } of entries)
    if (key === 'phone' && value) confirmNumber(user, form, value as PhoneValue);
  return entries;
}

/** The option and days that a submission has bought, as its order shows them. */
export function chosenOptions(submission: SubmissionRow) {
  const { form, choice } = submission;
  const button = buttonSettings(forms[form]!.list);
  const title = optionOf(button, choice)?.title ?? button.pay_title;
  const days = takenDays(submission);
  // Month and day: "12-24".
  const [from, to] = [days[0], days.at(-1)].map((day) => day?.slice(5));
  return [
    ...(days.length ? [{ attr_group_name: '日期', attr_name: `${from}~${to}` }] : []),
    { attr_group_name: button.title, attr_name: title },
  ];
}

export const findSubmission = (id: number) =>
  row<SubmissionRow>('SELECT * FROM mall_submissions WHERE id = ?', id);

const causeOf = ({ id }: SubmissionRow) => `submission ${id}`;

/**
 * Whether the user has already got the reward of a free form: it is only given once. Always false for a paid form, which
 * brings its reward with each payment.
 */
const hasGotReward = ({ form, cents }: SubmissionRow, account: number) =>
  !cents &&
  row(
    'SELECT 1 FROM mall_submissions WHERE form = ? AND account = ? AND cents = 0 AND rewarded = 1',
    form,
    account,
  );

// When two accounts become one, a reward that both got is taken back once. This runs before the submissions of `from`
// are assigned to `into`, but after the balances were added up in that of `into`.
onAccountsMerged((from, into) => {
  for (const sent of rows<SubmissionRow>(
    'SELECT * FROM mall_submissions WHERE account = ? AND rewarded = 1',
    from,
  )) {
    if (!hasGotReward(sent, into)) continue;
    undoReward(into, causeOf(sent));
    run('UPDATE mall_submissions SET rewarded = 0 WHERE id = ?', sent.id);
  }
});

/** The job by which the simulated office replies to a submission. */
const OFFICE_REPLIES = 'mall form is answered';

/**
 * Makes a submission count: it shows in lists, and brings its reward. Has to be called within the transaction of its
 * cause.
 */
export function confirmSubmission(id: number) {
  if (!run('UPDATE mall_submissions SET counts = 1 WHERE id = ? AND counts = 0', id).changes) return;
  const submission = findSubmission(id)!;
  const { reward } = forms[submission.form]!;
  if (
    reward &&
    !hasGotReward(submission, submission.account) &&
    payReward(submission.account, causeOf(submission), '表单赠送', reward)
  )
    run('UPDATE mall_submissions SET rewarded = 1 WHERE id = ?', id);
  scheduleJob(settings.operatorDelay, OFFICE_REPLIES, id);
}
onJob(OFFICE_REPLIES, (id) => {
  const { reply = '' } = forms[findSubmission(Number(id))!.form]!;
  run('UPDATE mall_submissions SET reply = ? WHERE id = ?', reply, Number(id));
});

function ownSubmission(user: AccountRow, id: number) {
  const submission = findSubmission(id);
  if (submission?.account !== user.id) throw new Refusal('表单不存在', 404);
  return submission!;
}

const rewardOf = (submission: SubmissionRow) => (submission.rewarded ? rewardFor(causeOf(submission)) : {});

/** The amount paid in yuan, after coupons and points; 0 for a free form, which has no order. */
const paidFor = ({ counts, order_id }: SubmissionRow) =>
  centsText(counts && order_id ? findOrder(order_id)!.total : 0);

const levelName = (wanted = 0) => memberLevels.find(({ level }) => level === wanted)?.name ?? '';

/** The reward of a form, as rows of label and value. Forms never bring days of the paid member card. */
function rewardRows({ integral, balance, coupons = [], cards = [], level, chances }: Reward) {
  return [
    ...(integral ? [{ label: '赠送积分', value: `${integral}积分` }] : []),
    ...(balance ? [{ label: '赠送金额', value: `${centsText(balance)}元` }] : []),
    ...(level ? [{ label: '赠送会员', value: levelName(level) }] : []),
    ...coupons.map((coupon) => ({ label: '赠送优惠券', value: `1张${rewardCoupon(coupon).name}` })),
    ...cards.map((card) => ({ label: '赠送卡券', value: `1张${cardOffer(card).name}` })),
    ...games.flatMap((game) =>
      chances?.[game] ? { label: '赠送抽奖机会', value: `${gameNames[game]}抽奖机会${chances[game]}次` } : [],
    ),
  ];
}

// The page after a form was sent. It names the submission (`form_id`), or after a payment only the payment (`token`).
answer(formResult, v.object({ form_id: id(), token: id() }), ({ asked: { form_id, token }, user }) => {
  const submission = ownSubmission(user, form_id || submissionPaidBy(token));
  if (!submission.counts) throw new Refusal('表单还未付款');
  const { said: nextSteps, next: nextPage } = forms[submission.form]!;
  return {
    after_jump_link: nextPage ? { url: nextPage } : null,
    send_data: rewardRows(rewardOf(submission)),
    place_text: nextSteps,
    pay_price: paidFor(submission),
    is_pay: submission.cents ? (1 as const) : (0 as const),
  };
});

/** The id of the submission for which a payment was made. */
function submissionPaidBy(payment: number) {
  const found = row<{ id: number }>(
    `SELECT mall_submissions.id FROM mall_submissions JOIN mall_orders ON mall_orders.id = order_id
     WHERE mall_orders.payment = ?`,
    payment,
  );
  return found?.id ?? 0;
}

const PAGE_SIZE = 20;
answer(sentForms, v.object({ page: paging.page }), ({ asked: { page }, user }) => ({
  list: rows<SubmissionRow>(
    'SELECT * FROM mall_submissions WHERE account = ? AND counts = 1 ORDER BY created_at DESC, id DESC LIMIT ? OFFSET ?',
    user.id,
    ...limitAndOffset({ page, size: PAGE_SIZE }),
  ).map((submission) => ({
    id: submission.id,
    form_list_name: forms[submission.form]!.name,
    pay_price: paidFor(submission),
    created_at: submission.created_at,
    is_reply: submission.reply ? (1 as const) : (0 as const),
  })),
}));

// A single submission, which `form_id` names.
answer(sentForm, v.object({ form_id: id() }), ({ asked, user }) => {
  const submission = ownSubmission(user, asked.form_id);
  const { integral = 0, balance = 0, coupons = [], cards = [], level, chances } = rewardOf(submission);
  const detail: FormSubmission = {
    form_list_name: forms[submission.form]!.name,
    reply: submission.reply,
    form_data: entriesOf(submission),
    pay_price: paidFor(submission),
    is_paid: submission.counts,
    place_text: submission.counts ? forms[submission.form]!.said : '',
    ...(submission.rewarded && {
      extra_attributes: {
        new_send_data: {
          send_balance: centsText(balance),
          send_integral: integral,
          send_member_name: levelName(level),
          send_coupon_list: coupons.map((coupon) => ({ send_num: 1, name: rewardCoupon(coupon).name })),
          send_card_list: cards.map((card) => ({ num: 1, name: cardOffer(card).name })),
          send_scratch: chances?.scratch ?? 0,
          send_pond: chances?.pond ?? 0,
        },
      },
    }),
  };
  return { detail };
});
