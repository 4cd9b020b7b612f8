import { mall } from '../../base/call';
import type { FormEntry } from './form';
import type { FormItem } from './formField';
import type { FormRule } from './formRules';

// The mall's operator designs forms. What a user sends with a form is a submission. The servers call both "form":
// `form_id` is the id of a form in `FormDefinition` and `sendFormCode`, and the id of a submission in all other calls.

/** A form that the operator has placed on a page. */
export interface FormDefinition {
  form_id: number;
  /** The id of that page. */
  page_id: number;
  list: FormItem[];
  /** The ids of the notifications that the user is asked to allow. */
  template_message_list: string[];
}

/** Sends a form. If the form costs money, the submission only counts once its order is paid. */
export const sendForm = mall<
  {
    /** The `form_id` of the `FormDefinition`. */
    form_list_id: number;
    page_id: number;
    /** The entries of the fields; the last one is that of the button. */
    form_data: FormEntry[];
    /** The price that the user has entered; 0 for the form's own. */
    new_price?: number;
    /** If the form's button offers options with different prices: the position of the chosen one. */
    new_index?: number;
    /** The idempotency key, which `once` adds. */
    key?: string;
  },
  /** `is_pay` 1: the submission has to be ordered and paid next. */
  { form_id: number; is_pay: 0 | 1 }
>('diy.new_form', { once: true });

/**
 * A reward for a submission. Servers send either `label` and `value` ("赠送积分" and "20积分"), or `type`, `name` and
 * `num`.
 */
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
/** The kinds of rewards whose text needs the number of pieces: "满99减20 ×2". */
const countedKinds = ['coupon', 'card'];

/**
 * The name of a reward, and its kind as a `note`. They come in a list for `flatMap`: it is empty if the reward has no
 * name.
 */
export function rewardText({ type = '', num = 1, ...reward }: FormReward) {
  const name = reward.value || reward.name;
  if (!name) return [];
  const pieces = countedKinds.includes(type) && num > 1 ? ` ×${num}` : '';
  return [{ name: name + pieces, note: reward.label ?? rewardKinds[type] ?? '' }];
}

/**
 * Loads the page that follows a submission. For a free form `form_id` is the submission's id, and `token` is empty.
 * After a payment `form_id` is 0, and `token` the payment's id.
 */
export const formResult = mall<
  { form_id: number | string; token: string },
  {
    /** The page that opens automatically after some seconds. */
    after_jump_link: { url: string } | null;
    send_data: FormReward[];
    /** The operator's text about the next step. */
    place_text: string;
    pay_price: string;
    /** 1: the user has paid for the submission. */
    is_pay: 0 | 1;
  }
>('diy.submit_result', { method: 'GET' });

/** A submission in the list of the user's submissions (`sentForms`). The call `sentForm` loads a whole one. */
export interface SentForm {
  id: number;
  form_list_name?: string;
  created_at?: string;
  pay_price: string;
  /** 1: the mall has replied. */
  is_reply?: 0 | 1;
}
export const sentForms = mall<{ page: number }, { list: SentForm[] }>('diy.form_list', { method: 'GET' });

/** A submission on its own page, with its price, its rewards and the mall's reply. */
export interface FormSubmission {
  form_list_name: string;
  form_data: FormEntry[];
  pay_price: string;
  /** 0: the order for the submission isn't paid yet. */
  is_paid?: 0 | 1;
  reply: string;
  /** The next step, as the page after sending has shown it. */
  place_text?: string;
  extra_attributes?: {
    new_send_data?: {
      send_balance: string;
      send_integral: number;
      send_member_name: string;
      send_coupon_list: { send_num: number; name: string }[];
      send_card_list: { num: number; name: string }[];
      /** The chances in the prize games "scratch" and "pond". */
      send_scratch: number;
      send_pond: number;
    };
  };
  /** The remaining fields are for goods that were ordered with a form. */
  attr_list?: { attr_group_name: string; attr_name: string }[];
  /** A record for each booked day: its date with its price. */
  select_date?: Record<string, string | number>[];
  /** The number of pieces. */
  number?: number;
  goods_price?: string;
  total_price?: string;
  /** The formula of the price, piece by piece: operators, and answers with their values. */
  eval_calc_list?: { type: string; label: string; value?: string | number }[];
}
export const sentForm = mall<{ form_id: number | string }, { detail: FormSubmission }>('diy.form_detail', {
  gone: { detail: '表单不存在' },
  method: 'GET',
});
/** The submission that belongs to an order's line: the buyer's answers to the form of these goods. */
export const lineForm = mall<{ order_detail_id: number | string }, FormSubmission>('order.customization', {
  method: 'GET',
});

/** The form that has to be filled in to order `goods_num` pieces of some goods, with its rules. */
export const goodsForm = mall<
  { id: number | string; goods_num: number | string },
  { customization_data: { form_data: FormItem[]; logic_data: FormRule[]; name: string } }
>('goods.form_data', { method: 'GET' });

/** Sends an SMS code to the phone number in a form's field; `index` is the field's position. */
export const sendFormCode = mall<
  { mobile: string; form_id: number; index: number },
  { validate_code_id: string; msg: string }
>('phone.send_captcha', { worded: 'msg' });
