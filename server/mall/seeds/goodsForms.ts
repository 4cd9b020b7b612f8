import type { FieldSettings, FormItem } from '@/resources/mall/pages/formField';
import type { FormRule } from '@/resources/mall/pages/formRules';

/** A form that buyers of some goods fill in. */
export interface GoodsFormSeed {
  /** The beginning of the goods' name. */
  goods: string;
  name: string;
  form_data: FormItem[];
  logic_data: FormRule[];
}

const field = (id: string, title: string, data: FieldSettings = {}): FormItem => ({
  id,
  data: { title, is_required: 1, list_style: 3, style: 3, ...data },
});
const options = (...labels: string[]) => ({ list: labels.map((label) => ({ label })) });
const when = (k: string, v: unknown, ...rule_after: FormRule['rule_after']): FormRule => ({
  rule_begin: [{ k, v }],
  rule_after,
});
const [SHOW, HIDE] = [-1, -2];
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
        has_show: 0,
        min: 1,
        max: 3,
        ...options('羊肉串', '鸡翅', '玉米', '韭菜'),
      }),
      field('menu', '开饭时间', {
        key: 'time',
        type: 'time',
        type_data: {
          time: { show_type: 'alone', limit_time: 30, start_list: [{ time: ['17:00', '20:00'] }] },
        },
      }),
      field('radio', '带宠物吗', { key: 'pet', is_required: 0, ...options('不带', '带狗', '带猫') }),
      field('text', '宠物的性格', { key: 'temper', has_show: 0, max: 60, is_required: 0 }),
      field('calc', '费用合计', {
        is_required: 0,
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

/** The forms that merchants ask for with every order, by the shop's id. */
export const shopForms: Record<number, FormItem[]> = {
  1: [field('input', '送货前打给谁', { placeholder: '选填', max: 20, is_required: 0 })],
};
