import * as v from 'valibot';
import { keepUploadedFiles } from '../ownFiles';
import { findGoods, type GoodsRow } from '../goods/goods';
import { orderedGoods, sumOf, type LineRow } from '../orderRecords';
import { orderToRead } from './readers';
import { goodsForms, shopForms } from '../seeds/goodsForms';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, table } from '../../base/database';
import { id } from '../../base/shapes';
import { centsOf, centsText } from '@/resources/base/format';
import type { PricedDays } from '@/resources/mall/goods/bookedDays';
import type { PreviewLine } from '@/resources/mall/orders/checkout';
import type { FormEntry } from '@/resources/mall/pages/form';
import { checkForm, valuesFrom, type FormItem, type FormulaPart } from '@/resources/mall/pages/formField';
import { evaluateForm, type FormRule } from '@/resources/mall/pages/formRules';
import { goodsForm, lineForm, type FormSubmission } from '@/resources/mall/pages/submission';

// Some goods have a form that their buyers fill in, such as for a name to be embroidered. Shops can have one for all
// their orders. The forms themselves are demo data; `form` is a form's position in `goodsForms`, counted from 1.
table(
  `CREATE TABLE mall_goods_forms (
    goods INTEGER PRIMARY KEY REFERENCES mall_goods, form INTEGER NOT NULL
  );`,
  () =>
    goodsForms.forEach(({ goods }, index) =>
      insert('mall_goods_forms', { goods: findGoods('instr(name, ?) = 1', goods)[0]!.id, form: index + 1 }),
    ),
);

/** The id of the form that buyers of some goods fill in; 0 if there is none. */
const formOf = (goods: number) =>
  row<{ form: number }>('SELECT form FROM mall_goods_forms WHERE goods = ?', goods)?.form ?? 0;

/** The kind of field that computes the price of the goods by a formula. */
const FORMULA = 'calc';

/** Condition in SQL for goods without a form that computes their price. */
export const withoutFormula = `id NOT IN (SELECT goods FROM mall_goods_forms WHERE form IN (${goodsForms
  .flatMap(({ form_data }, index) => (form_data.some(({ id }) => id === FORMULA) ? index + 1 : []))
  .join()}))`;

/**
 * The fields of the goods' form, if the checkout page shows it. The form of a booking (`form-goods`) has a page of its
 * own before the checkout.
 */
export function itemsOf({ id, type }: Pick<GoodsRow, 'id' | 'type'>) {
  const form = formOf(id);
  return form && type !== 'form-goods' ? goodsForms[form - 1]!.form_data : undefined;
}
/** The fields of a shop's own form, which is part of each order. */
export const shopFormFields = (mch: number) => shopForms[mch];

/** A user's answers to a form. */
export interface Answers {
  entries: FormEntry[];
  /** Why the goods can't be ordered with these answers. */
  fault?: string;
}

/**
 * Checks a user's answers against the form. If the form has a formula, `result` is the price that it computes from the
 * answers and from `price`, the price without the form.
 */
function readAnswers(items: FormItem[], rules: FormRule[], answers: unknown[], price?: number) {
  // The answers come from a request, so they can be anything.
  const entries = answers.map((entry) => {
    const { key, label, value } = Object(entry) as FormEntry;
    return { key: String(key), label: String(label), value };
  });
  // Of the files, only those that were uploaded to this server stay.
  const values = keepUploadedFiles(items, valuesFrom(items, entries));
  const { values: filled, hidden, result } = evaluateForm(items, rules, values, price);
  // `keys`: each entry gets the key of its field as `unique`, because its own `key` is the kind of field, like "input".
  // `firstErrorWins: false`: if several fields are wrong, the user is told the fault of the last one, as on the form's
  // page. `first` is the position of that field.
  const checked = checkForm(items, filled, { hidden, firstErrorWins: false, keys: true });
  const fault = checked.first === undefined ? undefined : checked.faults.get(checked.first);
  return { entries: checked.entries, fault, result };
}

/** Checks a user's answers to the form of a shop. These forms have no rules. */
export const readShopForm = (mch: number, answers: unknown[]): Answers =>
  shopForms[mch] ? readAnswers(shopForms[mch], [], answers) : { entries: [] };

/**
 * Checks a user's answers to the form of some goods. `price` is the price of the line without the form; if the form
 * computes another one, that is the `cost`. Both are in yuan.
 */
export function readGoodsForm(goods: GoodsRow, answers: unknown[], price: number) {
  const form_id = formOf(goods.id);
  if (!form_id) return { form_id, form_data: [] };
  const { form_data: items, logic_data } = goodsForms[form_id - 1]!;
  const { entries, fault, result } = readAnswers(items, logic_data, answers, price);
  return { form_id, form_data: entries, fault, cost: result };
}

// The form is the same for any number of pieces (`goods_num`).
answerAll(goodsForm, v.object({ id: id(), goods_num: id() }), ({ asked }) => {
  const form = formOf(asked.id);
  if (!form) throw new Refusal('该商品不需要填写表单', 404);
  const { form_data, logic_data, name } = goodsForms[form - 1]!;
  return { customization_data: { form_data, logic_data, name } };
});

/**
 * The answers to the form of an ordered line, with its price. `refuseOthers` refuses users who may not read the order.
 */
export function answersOf(id: number, refuseOthers: (order: number) => unknown): FormSubmission {
  const line = row<LineRow>('SELECT * FROM mall_order_lines WHERE id = ?', id);
  // If there is no such line, order 0 is refused, as it doesn't exist.
  refuseOthers(line?.order_id ?? 0);
  const { num, cost, goods_info, form_id, form_data } = line!;
  const entries = JSON.parse(form_data) as FormEntry[];
  const { select_date } = (JSON.parse(goods_info) as PreviewLine).goods_attr;
  const { data: bookedDays } = (select_date ?? {}) as { data?: PricedDays };
  // The price of one piece, without what a formula of the form has added to `cost`. Only bookings have a formula; their
  // price is the sum of the days, each stored as `{ '2026-12-24': '89.00' }`.
  const priceOfDays = sumOf(bookedDays ?? [], (day) => centsOf(Object.values(day)[0]));
  const goods_price = centsText(priceOfDays || cost / num);
  // The parts of the form's formula: numbers, operators, and fields by their keys.
  const { eval_list } = goodsForms[form_id - 1]?.form_data.find(({ id }) => id === FORMULA)?.data ?? {};
  const valueOf = ({ key, label }: FormulaPart) => {
    // This key stands for the price of the goods.
    if (key === 'price') return centsText(Number(goods_price) * num * 100);
    // An entry has the key of its field in `unique`. Parts without a key are operators, with their sign as `label`.
    return key ? (entries.find(({ unique }) => unique === key)?.value as string | undefined) : label;
  };
  return {
    form_list_name: goodsForms[form_id - 1]?.name ?? '',
    reply: '', // the mall replies to the forms on its pages, but not to those of goods
    form_data: entries.filter(({ key }) => key !== FORMULA),
    pay_price: centsText(line!.paid),
    attr_list: orderedGoods(line!).attr_list,
    select_date: bookedDays,
    number: num,
    goods_price,
    total_price: centsText(cost),
    // A number can have a `value` of its own: its `label` then says what it is.
    eval_calc_list: eval_list?.map((part) => ({ ...part, value: part.value ?? valueOf(part) })),
  };
}
answer(lineForm, v.object({ order_detail_id: id() }), ({ asked, user }) =>
  answersOf(asked.order_detail_id, (order) => orderToRead(user, order)),
);
