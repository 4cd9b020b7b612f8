import { mall } from '../../base/call';
import type { FormEntry } from './form';
import type { FormItem } from './formField';
import type { FormRule } from './formRules';

/** A form that the operator has put onto a page. */
export interface FormDefinition {
  form_id: number;
  /** The page that holds it. */
  page_id: number;
  list: FormItem[];
  /** What the person is asked to be told of. */
  template_message_list: string[];
}

/** Sends a form. One that costs something counts once its order is paid. */
export const sendForm = mall<
  {
    form_list_id: number;
    page_id: number;
    /** Those of the fields, and last that of the button. */
    form_data: FormEntry[];
    /** What the person has written as the price; 0 for the form's own. */
    new_price?: number;
    /** The place of the chosen option. */
    new_index?: number;
    key?: string;
  },
  { form_id: number; is_pay: 0 | 1 }
>('diy.new_form', { once: true });

/** Something that somebody got for a form: "赠送积分" and "20积分", or its kind, its name and how many of it. */
export interface FormReward {
  label?: string;
  value?: string;
  type?: string;
  name?: string;
  num?: number;
}

const rewardKinds: Record<string, string> = {
  balance: '赠送金额',
  integral: '赠送积分',
  member: '赠送会员',
  coupon: '赠送优惠券',
  card: '赠送卡券',
};
/** Of these, the number isn't in the name. */
const counted = ['coupon', 'card'];

/** What is said of a reward; nothing where it has no name. */
export function rewardText({ type = '', num = 1, ...reward }: FormReward) {
  const name = reward.value || reward.name;
  if (!name) return [];
  const pieces = counted.includes(type) && num > 1 ? ` ×${num}` : '';
  return [{ name: name + pieces, note: reward.label ?? rewardKinds[type] ?? '' }];
}

export const formResult = mall<
  { form_id: number | string; token: string },
  {
    /** Where the person is led next, in some seconds. */
    after_jump_link: { url: string } | null;
    send_data: FormReward[];
    place_text: string;
    pay_price: string;
    is_pay: 0 | 1;
  }
>('diy.submit_result', { method: 'GET' });

/** What somebody has sent, in a list. */
export interface SentForm {
  id: number;
  form_list_name?: string;
  created_at?: string;
  pay_price: string;
  /** The mall has answered. */
  is_reply?: 0 | 1;
}
export const sentForms = mall<{ page: number }, { list: SentForm[] }>('diy.form_list', { method: 'GET' });

/** What somebody has sent, with what it cost and earned, and what the mall says to it. */
export interface FormSubmission {
  form_list_name: string;
  form_data: FormEntry[];
  pay_price: string;
  /** 0: its order waits for the money. */
  is_paid?: 0 | 1;
  reply: string;
  /** What comes next, as its result has said it. */
  place_text?: string;
  extra_attributes?: {
    new_send_data?: {
      send_balance: string;
      send_integral: number;
      send_member_name: string;
      send_coupon_list: { send_num: number; name: string }[];
      send_card_list: { num: number; name: string }[];
      send_scratch: number;
      send_pond: number;
    };
  };
  /** Of goods that were booked with a form. */
  attr_list?: { attr_group_name: string; attr_name: string }[];
  /** Days with their prices, a record each. */
  select_date?: Record<string, string | number>[];
  number?: number;
  goods_price?: string;
  total_price?: string;
  eval_calc_list?: { type: string; label: string; value?: string | number }[];
}
export const sentForm = mall<{ form_id: number | string }, { detail: FormSubmission }>('diy.form_detail', {
  gone: { detail: '表单不存在' },
  method: 'GET',
});
/** The form of an order's line. */
export const lineForm = mall<{ order_detail_id: number | string }, FormSubmission>('order.customization', {
  method: 'GET',
});

/** The form that some goods ask for, with its rules. */
export const goodsForm = mall<
  { id: number | string; goods_num: number | string },
  { customization_data: { form_data: FormItem[]; logic_data: FormRule[]; name: string } }
>('goods.form_data', { method: 'GET' });

/** Sends a code to a number that a form asks for; `index` is the field's place. */
export const sendFormCode = mall<
  { mobile: string; form_id: number; index: number },
  { validate_code_id: string; msg: string }
>('phone.send_captcha', { worded: 'msg' });
