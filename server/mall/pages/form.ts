import { addBeside } from '../goods/goods';
import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { payOut, rewardFor, undoReward, type Reward } from '../people/rewards';
import { forms } from '../seeds/forms';
import { themeNow } from './config';
import { cardOffer } from '../people/card';
import { couponGiven } from '../people/coupon';
import { memberLevels } from '../member';
import { ownFiles } from '../ownFiles';
import { findOrder } from '../orderRecords';
import { sent } from '../seeds/sentForms';
import { templates } from '../seeds/mallPages';
import { accountByPhone, demo, onJoin, type AccountRow } from '../../base/accountRecords';
import { sendCode, takeCode } from '../../base/smsCode';
import { answer, doOnce, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { dueIn, onDue } from '../../base/due';
import { limitOf } from '../../base/paging';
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
  moneyTyped,
  optionOf,
  stockOf,
  type FormButton,
} from '@/resources/mall/pages/formPrice';
import { fillIn } from '@/resources/mall/pages/formRules';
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

/** What somebody has sent. */
export interface SubmissionRow {
  id: number;
  account: number;
  form: number;
  /** The entries as JSON. */
  form_data: string;
  /** The place of the option, how many pieces of it, and what all of it costs, in cents. */
  choice: number;
  pieces: number;
  cents: number;
  /** 1: a free one, or one that is paid. */
  counts: 0 | 1;
  /** 1: it has brought something. */
  rewarded: 0 | 1;
  /** By which it is paid. */
  order_id: number | null;
  reply: string;
  created_at: string;
}

// What is sold with a form stands among the goods, where no list shows it.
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
      const button = buttonIn(list);
      if (!isOn(button.is_pay)) continue;
      const stocks = button.pay_status === 'much' ? button.pay_price_list : [button];
      stocks.forEach(({ stock_num }, choice) =>
        insert('mall_form_options', { form: Number(form), choice, stock: stock_num }),
      );
      const goods = addBeside({
        name,
        unit: button.goods_unit,
        cover: `/images/mall/goods/${cover}.png`,
      });
      const attr = insert('mall_attrs', { goods, options: '[]', stock: 0, price: 0 });
      insert('mall_form_goods', { form: Number(form), goods, attr });
    }
    const account = accountByPhone(demo.resident)!.id;
    for (const { form, days, replied, entries } of sent)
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

const buttonIn = (list: FormItem[]) => list.find(({ id }) => id === 'button')!.data as FormButton;

/** What is left of an option on the days on which somebody has some of it. */
function leftOn(form: number, choice: number, all: number) {
  const left: Record<string, number> = {};
  const today = dateText(new Date());
  for (const submission of rows<SubmissionRow>(
    'SELECT * FROM mall_submissions WHERE form = ? AND choice = ? AND (counts = 1 OR order_id IS NOT NULL)',
    form,
    choice,
  ))
    for (const day of takenDays(submission))
      if (day >= today) left[day] = (left[day] ?? all) - submission.pieces;
  return left;
}

/** The button as it stands now: with what is left of each option. */
function buttonOf(form: number): FormButton {
  const button = buttonIn(forms[form]!.list);
  const left = rows<{ choice: number; stock: number }>(
    'SELECT * FROM mall_form_options WHERE form = ?',
    form,
  );
  if (!left.length) return button;
  const stock = (at: number) => {
    const { stock: stock_num } = left.find(({ choice }) => choice === at)!;
    return { stock_num, ...(isOn(button.has_calendar) && { left_on: leftOn(form, at, stock_num) }) };
  };
  const sold = row<{ goods: number; attr: number }>('SELECT * FROM mall_form_goods WHERE form = ?', form)!;
  return {
    ...button,
    ...(button.pay_status === 'much'
      ? { pay_price_list: button.pay_price_list.map((one, at) => ({ ...one, ...stock(at) })) }
      : stock(0)),
    goods: { id: sold.goods, attrs: [], attr_id: sold.attr },
  };
}

/** A form for the page that holds it. */
export const definitionOf = (form: number, page_id: number): FormDefinition => ({
  form_id: form,
  page_id,
  template_message_list: [`form-${form}`],
  list: forms[form]!.list.map((item) => (item.id === 'button' ? { ...item, data: buttonOf(form) } : item)),
});

/** The page on which a form stands. */
export const pageOf = (form: number) =>
  templates({ theme: themeNow(), category: () => 0 }).findIndex(({ tabs }) =>
    Object.values(tabs).some((parts) => parts.some(({ id, data }) => id === 'form' && data.form === form)),
  );

/** The pieces of a form's entry. */
const entry = v.object({ key: text(40), label: text(200), value: maybe(v.unknown()) });
const sending = v.object({
  form_list_id: id(),
  page_id: id(),
  form_data: list(entry, 300),
  new_price: maybe(text(20)),
  new_index: maybe(id()),
  key: maybe(text(100)),
});

const entriesOf = ({ form_data }: SubmissionRow) => JSON.parse(form_data) as FormEntry[];

/** The days for which something is taken; what isn't taken by the day has none. */
const takenDays = (submission: SubmissionRow) =>
  daysIn(buttonIn(forms[submission.form]!.list), entriesOf(submission));

/**
 * Takes pieces of what a submission has chosen, as far as there are; below 0 they come back. Those that are had by the
 * day are taken by the submission itself, once it counts or is ordered.
 */
export function takeOptions(submission: SubmissionRow, pieces: number) {
  const { form, choice } = submission;
  if (!isLimited(buttonIn(forms[form]!.list))) return true;
  const days = takenDays(submission);
  if (days.length) return pieces <= stockOf(buttonOf(form), choice, days);
  const sql = 'UPDATE mall_form_options SET stock = stock - ? WHERE form = ? AND choice = ? AND stock >= ?';
  return run(sql, pieces, form, choice, pieces).changes > 0;
}

/** The pieces and the price of what is to be paid for; refuses what can't be had. */
function wanted(button: FormButton, entries: FormEntry[], said: unknown, choice: number, price: string) {
  if (!isOn(button.is_pay)) return { choice: 0, pieces: 1, cents: 0 };
  if (button.pay_status === 'much' && !optionOf(button, choice)) throw new Refusal('请选择');
  const num = isOn(button.has_stock) ? Number(Object(said).num) : 1;
  if (!Number.isInteger(num) || num < 1 || num > 9999) throw new Refusal('数量有误');
  if (num > stockOf(button, choice)) throw new Refusal('库存不足');
  const changed = moneyTyped(price);
  if (changed && !isOn(button.pay_update)) throw new Refusal('价格不能修改');
  const days = daysIn(button, entries);
  if (num > stockOf(button, choice, days)) throw new Refusal('所选日期已约满，请改选其他日期');
  return { choice, pieces: num, cents: formCents(button, { choice, pieces: num, days, changed }) };
}

answer({ ...sendForm, once: false }, sending, ({ asked, user }) =>
  doOnce(
    user.id,
    asked,
    () => keep(user, asked),
    () => tryCodes(asked.form_data),
  ),
);

function keep(user: AccountRow, asked: v.InferOutput<typeof sending>) {
  const { form_list_id: form, page_id, form_data, new_price, new_index } = asked;
  const seed = forms[form];
  if (!seed || pageOf(form) !== page_id) throw new Refusal('表单不存在', 404);
  const button = buttonOf(form);
  if (isOn(button.time_status) && timeOf(button.time_at) < Date.now()) throw new Refusal('活动已结束');
  const entries = filledIn(user, form, seed.list, form_data);
  const said = form_data.find(({ key }) => key === 'button')?.value;
  const { choice, pieces, cents } = wanted(button, entries, said, new_index, new_price);
  const option = optionOf(button, choice);
  const bought = {
    title: option?.title ?? button.pay_title,
    pay_price: option?.pay_price ?? button.pay_price,
    attr_key: option?.key ?? '',
    num: pieces,
    is_pay: Number(button.is_pay),
  };
  entries.push({ key: 'button', label: button.title, value: bought, required: 0 });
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
    // A free piece is one less, too; those that are paid for go with their order.
    if (isOn(button.is_pay) && !takeOptions(findSubmission(submission)!, pieces))
      throw new Refusal('库存不足');
    count(submission);
  }
  return { form_id: submission, is_pay: cents ? (1 as const) : (0 as const) };
}

// Who has asked for which code: it logs nobody in, and is good for this form alone.
table(`CREATE TABLE mall_form_codes (
  id TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, form INTEGER NOT NULL, mobile TEXT NOT NULL
);`);
const codeFor = (mobile: string) => `${mobile}#form`;

answer(
  sendFormCode,
  v.object({ mobile: phoneNumber(), form_id: id(), index: id() }),
  ({ asked: { mobile, form_id, index }, user }) => {
    if (forms[form_id]?.list[index]?.id !== 'phone') throw new Refusal('表单不存在', 404);
    const refused = sendCode(codeFor(mobile));
    if (refused) throw new Refusal(refused, 429);
    const validate_code_id = randomUUID();
    insert('mall_form_codes', { id: validate_code_id, account: user.id, form: form_id, mobile });
    return { validate_code_id, msg: '验证码已发送' };
  },
);

/** Refuses a wrong code before anything else is looked at: each one counts, whatever becomes of the form. */
function tryCodes(said: Pick<FormEntry, 'key' | 'value'>[]) {
  for (const { key, value } of said) {
    const { mobile, check } = Object(key === 'phone' && value) as Partial<PhoneValue>;
    const wrong = mobile && takeCode(codeFor(String(mobile)), String(check), true);
    if (wrong) throw new Refusal(wrong);
  }
}

/** Uses up the code that came to a number; where the form is refused after all, it stays good. */
function confirmNumber(user: AccountRow, form: number, { mobile, id, check }: PhoneValue) {
  const known = row(
    'SELECT 1 FROM mall_form_codes WHERE id = ? AND account = ? AND form = ? AND mobile = ?',
    id,
    user.id,
    form,
    mobile,
  );
  const wrong = known ? takeCode(codeFor(mobile), check) : '请重新获取验证码';
  if (wrong) throw new Refusal(wrong);
}

/** What a form says, in the words and choices that it has; refuses with the same reasons as the page. */
function filledIn(
  user: AccountRow,
  form: number,
  items: FormItem[],
  said: Pick<FormEntry, 'key' | 'label' | 'value'>[],
) {
  const { values, hidden } = fillIn(items, [], ownFiles(items, valuesFrom(items, said)));
  const { entries, faults, first } = checkForm(items, values, { hidden });
  if (first !== undefined) throw new Refusal(faults.get(first)!);
  for (const { key, value } of entries)
    if (key === 'phone' && value) confirmNumber(user, form, value as PhoneValue);
  return entries;
}

/** What a submission has bought, as its order tells it. */
export function boughtWith(submission: SubmissionRow) {
  const { form, choice } = submission;
  const button = buttonIn(forms[form]!.list);
  const title = optionOf(button, choice)?.title ?? button.pay_title;
  const days = takenDays(submission);
  const [from, to] = [days[0], days.at(-1)].map((day) => day?.slice(5));
  return [
    ...(days.length ? [{ attr_group_name: '日期', attr_name: `${from}~${to}` }] : []),
    { attr_group_name: button.title, attr_name: title },
  ];
}

export const findSubmission = (id: number) =>
  row<SubmissionRow>('SELECT * FROM mall_submissions WHERE id = ?', id);

const causeOf = ({ id }: SubmissionRow) => `submission ${id}`;

/** Whether a free form has brought somebody something: it does so once, or people could have it without end. */
const hasBrought = ({ form, cents }: SubmissionRow, account: number) =>
  !cents &&
  row(
    'SELECT 1 FROM mall_submissions WHERE form = ? AND account = ? AND cents = 0 AND rewarded = 1',
    form,
    account,
  );

// Nor does it bring more to whoever had two accounts. Their purses are one by now.
onJoin((from, into) => {
  for (const sent of rows<SubmissionRow>(
    'SELECT * FROM mall_submissions WHERE account = ? AND rewarded = 1',
    from,
  )) {
    if (!hasBrought(sent, into)) continue;
    undoReward(into, causeOf(sent));
    run('UPDATE mall_submissions SET rewarded = 0 WHERE id = ?', sent.id);
  }
});

const REPLIES = 'mall form is answered';

/** From now on it stands in the lists; belongs into the transaction of its cause. */
export function count(id: number) {
  if (!run('UPDATE mall_submissions SET counts = 1 WHERE id = ? AND counts = 0', id).changes) return;
  const submission = findSubmission(id)!;
  const { reward } = forms[submission.form]!;
  if (
    reward &&
    !hasBrought(submission, submission.account) &&
    payOut(submission.account, causeOf(submission), '表单赠送', reward)
  )
    run('UPDATE mall_submissions SET rewarded = 1 WHERE id = ?', id);
  dueIn(settings.operatorDelay, REPLIES, id);
}
onDue(REPLIES, (id) => {
  const { reply = '' } = forms[findSubmission(Number(id))!.form]!;
  run('UPDATE mall_submissions SET reply = ? WHERE id = ?', reply, Number(id));
});

function ownSubmission(user: AccountRow, id: number) {
  const submission = findSubmission(id);
  if (submission?.account !== user.id) throw new Refusal('表单不存在', 404);
  return submission!;
}

const earned = (submission: SubmissionRow) => (submission.rewarded ? rewardFor(causeOf(submission)) : {});

/** What was paid in the end: a coupon or points may have come off. */
const paidFor = ({ cents, counts, order_id }: SubmissionRow) =>
  centsText(counts && order_id ? findOrder(order_id)!.total : counts ? cents : 0);

const levelName = (reached = 0) => memberLevels.find(({ level }) => level === reached)?.name ?? '';

/** What somebody got for a form, in rows. */
function rewardRows({ integral, balance, coupons = [], cards = [], level, chances }: Reward) {
  return [
    ...(integral ? [{ label: '赠送积分', value: `${integral}积分` }] : []),
    ...(balance ? [{ label: '赠送金额', value: `${centsText(balance)}元` }] : []),
    ...(level ? [{ label: '赠送会员', value: levelName(level) }] : []),
    ...coupons.map((coupon) => ({ label: '赠送优惠券', value: `1张${couponGiven(coupon).name}` })),
    ...cards.map((card) => ({ label: '赠送卡券', value: `1张${cardOffer(card).name}` })),
    ...games.flatMap((game) =>
      chances?.[game] ? { label: '赠送抽奖机会', value: `${gameNames[game]}抽奖机会${chances[game]}次` } : [],
    ),
  ];
}

answer(formResult, v.object({ form_id: id(), token: id() }), ({ asked: { form_id, token }, user }) => {
  const submission = ownSubmission(user, form_id || paidBy(token));
  if (!submission.counts) throw new Refusal('表单还未付款');
  const { said, next } = forms[submission.form]!;
  return {
    after_jump_link: next ? { url: next } : null,
    send_data: rewardRows(earned(submission)),
    place_text: said,
    pay_price: paidFor(submission),
    is_pay: submission.cents ? (1 as const) : (0 as const),
  };
});

/** The submission that a payment was for. */
function paidBy(payment: number) {
  const found = row<{ id: number }>(
    `SELECT mall_submissions.id FROM mall_submissions JOIN mall_orders ON mall_orders.id = order_id
     WHERE mall_orders.payment = ?`,
    payment,
  );
  return found?.id ?? 0;
}

const SIZE = 20;
answer(sentForms, v.object({ page: paging.page }), ({ asked: { page }, user }) => ({
  list: rows<SubmissionRow>(
    'SELECT * FROM mall_submissions WHERE account = ? AND counts = 1 ORDER BY created_at DESC, id DESC LIMIT ? OFFSET ?',
    user.id,
    ...limitOf({ page, size: SIZE }),
  ).map((submission) => ({
    id: submission.id,
    form_list_name: forms[submission.form]!.name,
    pay_price: paidFor(submission),
    created_at: submission.created_at,
    is_reply: submission.reply ? (1 as const) : (0 as const),
  })),
}));

answer(sentForm, v.object({ form_id: id() }), ({ asked, user }) => {
  const submission = ownSubmission(user, asked.form_id);
  const { integral = 0, balance = 0, coupons = [], cards = [], level, chances } = earned(submission);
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
          send_coupon_list: coupons.map((coupon) => ({ send_num: 1, name: couponGiven(coupon).name })),
          send_card_list: cards.map((card) => ({ num: 1, name: cardOffer(card).name })),
          send_scratch: chances?.scratch ?? 0,
          send_pond: chances?.pond ?? 0,
        },
      },
    }),
  };
  return { detail };
});
