import { mall, type PageAsked } from '../base/call';
import type { Tone } from '../base/status';
import type { FormEntry } from '../mall/pages/form';
import type { FormItem } from '../mall/pages/formField';
import { RECHARGE_BONUS } from '../mall/people/recharge';

/** An application to open a shop in the mall. */
export interface MerchantForm {
  /** The shop's name. */
  name: string;
  realname: string;
  mobile: string;
  wechat: string;
  /** The goods to be sold, in the applicant's words, and as one of the mall's categories. */
  scope: string;
  cat_name: string;
  /** The phone number for customers. */
  service_mobile: string;
  /** The official code of the shop's county. */
  district_id: number;
  address: string;
  /** The shop's position, in wgs84. */
  latitude: number;
  longitude: number;
  /** The answers to the mall's own questions. */
  form_data: FormEntry[];
}

/** The `status` or `review_status` of an application. */
export const PENDING = 0;
export const ACCEPTED = 1;
export const REFUSED = 2;
export type ReviewStatus = typeof PENDING | typeof ACCEPTED | typeof REFUSED;
export const reviewStates: Record<ReviewStatus, { name: string; tone: Tone }> = {
  0: { name: '待审核', tone: 'waiting' },
  1: { name: '已入驻', tone: 'done' },
  2: { name: '已拒绝', tone: 'refused' },
};

export interface Application extends MerchantForm {
  id: number;
  review_status: ReviewStatus;
  /** The reason for a refusal. */
  review_remark: string;
  applied_at: string;
}

/** Sends an application, with a password for the office of the new shop. Only one application can be pending. */
export const applyAsMerchant = mall<MerchantForm & { password: string }, string>('mch.apply', {
  worded: true,
});

/** The mall's categories and own questions for the application form, and the user's application. */
export const merchantApplication = mall<
  void,
  { cats: string[]; form: FormItem[]; detail: Application | null }
>('mch.apply_status', { method: 'GET' });

/** Fields that some servers leave out for the mall's office. */
type Untold = 'name' | 'review_status' | 'applied_at';

/** An application as the mall's office sees it. */
export interface MerchantReview extends Omit<Application, Untold>, Partial<Pick<Application, Untold>> {
  user: { nickname: string; avatar?: string };
  /** The county, with its province and city. */
  districts: string;
  /** The mall's share of the shop's sales, in thousandths; null until the application is accepted. */
  transfer_rate: number | null;
}
// The default for `transfer_rate`, its minimum and its maximum, all in thousandths.
export const USUAL_RATE = 50;
/** With a lower rate merchants would profit by buying from their own shop with recharged money, which has a bonus. */
export const LEAST_RATE = RECHARGE_BONUS;
export const MOST_RATE = 1000;
export const RATE_RANGE_MESSAGE = `费率是${LEAST_RATE}到${MOST_RATE}的整数`;

/** Applications, pending ones first. */
export const merchantList = mall<
  PageAsked,
  {
    list: (Pick<Application, 'id' | 'realname' | 'scope' | Untold> & Pick<MerchantReview, 'user'>)[];
    pagination: { page_count: number };
  }
>('app_admin.mch_list', { method: 'GET' });

export const merchantReview = mall<{ id: number | string }, { detail: MerchantReview }>(
  'app_admin.review_detail',
  { gone: { detail: '申请不存在，可能已重新提交' }, method: 'GET' },
);

/**
 * Accepts an application (`status` 1) or refuses it (2). `type` is always 1, and `user_id` is the application's id. Of
 * `form` the server only reads the rate (`transfer_rate`) and the reason (`review_remark`).
 */
export const answerMerchant = mall<{ type: 1; status: 1 | 2; form: MerchantReview; user_id: number }>(
  'app_admin.review_switch',
);
