/*
 * Handles the forms that buyers fill in for some goods or for a whole shop. What a buyer sends
 * goes through `read`, which brings the answers into the order of the form's items, applies the
 * rules and the formula, and then checks the result. Goods refer to their form by a number in the
 * database, while the forms themselves stay in the seeds. One request hands out an empty form, the
 * other shows the answers saved with an ordered line.
 */
import * as v from 'valibot';
import { findGoods, type GoodsRow } from './goods';
import { findOrder, orderedGoods, orderOf, type LineRow } from './orderRecords';
import { goodsForms, shopForms } from './seeds/goodsForms';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, row, table } from '../base/database';
import { id } from '../base/shapes';
import { uploadedPath } from '../base/uploads';
import { centsText } from '@/resources/base/format';
import type { FormEntry } from '@/resources/mall/form';
import { checkForm, valuesFrom, type FormItem } from '@/resources/mall/formField';
import { calculate, runRules, type FormRule } from '@/resources/mall/formRules';
import { goodsForm, lineForm } from '@/resources/mall/submission';

// `form` is the position in `goodsForms` plus one, which leaves 0 free for "no form"; reordering
// the seeds would attach saved numbers to other forms. The goods are found by how their name
// begins, and have to exist by then.
table(
  `CREATE TABLE mall_goods_forms (
    goods INTEGER PRIMARY KEY REFERENCES mall_goods, form INTEGER NOT NULL
  );`,
  () =>
    goodsForms.forEach(({ goods }, at) =>
      insert('mall_goods_forms', { goods: findGoods('instr(name, ?) = 1', goods)[0]!.id, form: at + 1 }),
    ),
);

/** What some goods ask whoever buys them; 0 stands for nothing. */
const formOf = (goods: number) =>
  row<{ form: number }>('SELECT form FROM mall_goods_forms WHERE goods = ?', goods)?.form ?? 0;

/** The items that stand on the order page itself; what is booked has a page for its form before. */
export function itemsOf({ id, type }: Pick<GoodsRow, 'id' | 'type'>) {
  const form = formOf(id);
  return form && type !== 'form-goods' ? goodsForms[form - 1]!.form_data : undefined;
}
export const shopItems = (mch: number) => shopForms[mch];

export interface Answers {
  entries: FormEntry[];
  /** Why it can't be ordered like that. */
  fault?: string;
}

/** What somebody answers, as the form has it. */
function read(items: FormItem[], rules: FormRule[], said: unknown[], price?: number) {
  // The entries come from the request unchecked. `Object` lets even null or a number be
  // destructured; `value` keeps whatever type it had.
  const entries = said.map((entry) => {
    const { key, label, value } = Object(entry) as FormEntry;
    return { key: String(key), label: String(label), value };
  });
  // From here on `values[at]` belongs to `items[at]`.
  const values = valuesFrom(items, entries);
  // A file without a known upload path becomes an empty text instead of being dropped, so the
  // others keep their places.
  items.forEach(({ id }, at) => {
    if (id === 'uimage' || id === 'uvideo')
      values[at] = ((values[at] as string[] | undefined) ?? []).map((file) => uploadedPath(file) ?? '');
  });
  // The order matters: the formula works on what the rules leave, and the check needs the
  // calculated values and the hidden items.
  const ran = runRules(items, rules, values);
  const worked = calculate(items, ran, price);
  const {
    entries: kept,
    faults,
    first,
  } = checkForm(items, worked.values, {
    ...{ hidden: ran.hidden, stops: false, keys: true },
  });
  // The entries are returned even if there is a fault, so callers have to look at `fault`, which
  // is only the first one found.
  return { entries: kept, fault: first === undefined ? undefined : faults.get(first), result: worked.result };
}

export const readShopForm = (mch: number, said: unknown[]): Answers =>
  shopForms[mch] ? read(shopForms[mch], [], said) : { entries: [] };

/** The form of a line, and what it makes a piece cost, in yuan, where it has a formula. */
export function readGoodsForm(goods: GoodsRow, said: unknown[], price: string) {
  const form_id = formOf(goods.id);
  if (!form_id) return { form_id, form_data: [] };
  const { form_data: items, logic_data } = goodsForms[form_id - 1]!;
  const { entries, fault, result } = read(items, logic_data, said, Number(price));
  // A result of 12.5 becomes "12.50"; without a result `price` stays undefined.
  return { form_id, form_data: entries, fault, price: result === undefined ? undefined : result.toFixed(2) };
}

answerAll(goodsForm, v.object({ id: id(), goods_num: id() }), ({ asked }) => {
  const form = formOf(asked.id);
  if (!form) throw new Refusal('该商品不需要填写表单', 404);
  const { form_data, logic_data, name } = goodsForms[form - 1]!;
  return { customization_data: { form_data, logic_data, name } };
});

answer(lineForm, v.object({ order_detail_id: id() }), ({ asked, user }) => {
  const line = row<LineRow>('SELECT * FROM mall_order_lines WHERE id = ?', asked.order_detail_id);
  // An unknown line is looked up as order 0. This call has to throw for it, since `line!` is read
  // right after.
  orderOf(user, line?.order_id ?? 0);
  const { num, cost, goods_info, form_id, form_data } = line!;
  const entries = JSON.parse(form_data) as FormEntry[];
  const { select_date } = (JSON.parse(goods_info) as { goods_attr: { select_date?: { data?: [] } } })
    .goods_attr;
  const { eval_list } = goodsForms[form_id - 1]?.form_data.find(({ id }) => id === 'calc')?.data ?? {};
  const valueOf = (key?: string) => entries.find(({ unique }) => unique === key)?.value as string | undefined;
  // `cost` covers the whole line: 9000 cents for 3 pieces give a price of 3000 each. `total_price`
  // is that of the entire order. The calculated item is left out of the answers and shown by its
  // parts instead, which take the buyer's answer if they have no value of their own.
  return {
    ...{ form_list_name: goodsForms[form_id - 1]?.name ?? '', reply: '' },
    ...{ form_data: entries.filter(({ key }) => key !== 'calc'), pay_price: centsText(line!.paid) },
    ...{ attr_list: orderedGoods(line!).attr_list, select_date: select_date?.data, number: num },
    ...{ goods_price: centsText(cost / num), total_price: centsText(findOrder(line!.order_id)!.total) },
    eval_calc_list: eval_list?.map((piece) => ({ ...piece, value: piece.value ?? valueOf(piece.key) })),
  };
});
