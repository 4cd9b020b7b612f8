import { TITLE_INSIDE, type FieldSettings, type FormItem } from '@/resources/mall/pages/formField';
import type { FormRule } from '@/resources/mall/pages/formRules';

/** A form that buyers of some goods fill in. */
export interface GoodsFormSeed {
  /** The beginning of the goods' name. */
  goods: string;
  name: string;
  /** The fields and the button. */
  form_data: FormItem[];
  /** The rules that show and hide fields. */
  logic_data: FormRule[];
}

/**
 * A field to fill in, with its title inside; `type` is its widget, such as "radio". It is required unless `data` says
 * otherwise.
 */
const field = (type: string, title: string, data: FieldSettings = {}): FormItem => ({
  id: type,
  data: { title, is_required: 1, list_style: TITLE_INSIDE, style: TITLE_INSIDE, ...data },
});
const options = (...labels: string[]) => ({ list: labels.map((label) => ({ label })) });
/** A rule that shows or hides other fields once the user has chosen `option` in the field with this `key`. */
const when = (key: string, option: string[], ...actions: FormRule['rule_after']): FormRule => ({
  rule_begin: [{ k: key, v: option }],
  rule_after: actions,
});
/** The actions of a rule: `v` shows or hides the field with the key `k`. */
const [SHOW, HIDE] = [-1, -2];
/**
 * A part of the formula for a computed field: the value of the field with this `key`, or else a number or an operator.
 * The key "price" stands for the price of the goods.
 */
const part = (label: string, key?: string) => ({
  type: key || /^\d/.test(label) ? 'value' : 'operation',
  label,
  ...(key && { key }),
});

/** The goods' forms; their ids are their positions, counted from 1. */
export const goodsForms: GoodsFormSeed[] = [
  {
    goods: '湖边露营位',
    name: '露营信息',
    form_data: [
      field('input', '领队姓名', { max: 10 }),
      field('number-in', '同行人数', { key: 'people', min: 1, max: 12 }),
      field('radio', '晚餐', { key: 'dinner', ...options('自己带', '烧烤套餐', '火锅套餐') }),
      field('select', '想烤的', {
        key: 'grill',
        // Hidden until a rule shows the field.
        has_show: 0,
        // The number of options to choose.
        min: 1,
        max: 3,
        ...options('羊肉串', '鸡翅', '玉米', '韭菜'),
      }),
      field('menu', '开饭时间', {
        key: 'time',
        type: 'time',
        type_data: {
          // Single times, every 30 minutes.
          time: { show_type: 'alone', limit_time: 30, start_list: [{ time: ['17:00', '20:00'] }] },
        },
      }),
      field('radio', '带宠物吗', { key: 'pet', is_required: 0, ...options('不带', '带狗', '带猫') }),
      field('text', '宠物的性格', { key: 'temper', has_show: 0, max: 60, is_required: 0 }),
      field('calc', '费用合计', {
        is_required: 0,
        // The price of the pitch, and 15 yuan for each person.
        eval_list: [part('营位', 'price'), part('+'), part('人数', 'people'), part('*'), part('15')],
      }),
      { id: 'form-goods-button', data: { btn_title: '去下单' } },
    ],
    logic_data: [
      when('dinner', ['烧烤套餐'], { k: 'grill', v: SHOW }),
      when('dinner', ['自己带'], { k: 'time', v: HIDE }),
      when('pet', ['带狗'], { k: 'temper', v: SHOW }),
      when('pet', ['带猫'], { k: 'temper', v: SHOW }),
    ],
  },
  {
    goods: '抱抱熊',
    name: '刺绣',
    form_data: [
      field('input', '绣上的名字', { max: 6, placeholder: '不绣可以不填', is_required: 0 }),
      field('radio', '绣线颜色', { ...options('米白', '天蓝', '樱粉'), is_required: 0 }),
    ],
    logic_data: [],
  },
];

/** Forms that buyers fill in with each order of a shop, by the shop's id. */
export const shopForms: Record<number, FormItem[]> = {
  // The rice shop.
  1: [field('input', '送货前打给谁', { placeholder: '选填', max: 20, is_required: 0 })],
};
