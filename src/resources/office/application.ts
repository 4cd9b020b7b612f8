import { mall, type PageAsked } from '../base/call';
import type { Tone } from '../base/status';
import type { FormEntry } from '../mall/pages/form';
import type { FormItem } from '../mall/pages/formField';
import { RECHARGE_BRINGS } from '../mall/people/recharge';

/** What somebody says who wants to sell in the mall. */
export interface MerchantForm {
  /** Of the store. */
  name: string;
  realname: string;
  mobile: string;
  wechat: string;
  /** What they sell, in their words, and as one of the mall's categories. */
  scope: string;
  cat_name: string;
  /** For shoppers. */
  service_mobile: string;
  /** The official code of the county. */
  district_id: number;
  address: string;
  /** Where the store is, in wgs84. */
  latitude: number;
  longitude: number;
  /** What the mall asks besides. */
  form_data: FormEntry[];
}

/** 0 waits, 1 has been accepted, 2 refused. */
export type ReviewStatus = 0 | 1 | 2;
export const reviewStates: Record<ReviewStatus, { name: string; tone: Tone }> = {
  0: { name: '待审核', tone: 'waiting' },
  1: { name: '已入驻', tone: 'done' },
  2: { name: '已拒绝', tone: 'refused' },
};

export interface Application extends MerchantForm {
  id: number;
  review_status: ReviewStatus;
  /** Why it was refused. */
  review_remark: string;
  applied_at: string;
}

/** With the password for the office of their shop. One that waits keeps others from being sent. */
export const applyAsMerchant = mall<MerchantForm & { password: string }, string>('mch.apply', {
  worded: true,
});

/** What an application asks, and what has become of the person's own. */
export const merchantApplication = mall<
  void,
  { cats: string[]; form: FormItem[]; detail: Application | null }
>('mch.apply_status', { method: 'GET' });

/** What some servers don't tell the office. */
type Untold = 'name' | 'review_status' | 'applied_at';

/** An application as the mall's office reads it. */
export interface MerchantReview extends Omit<Application, Untold>, Partial<Pick<Application, Untold>> {
  user: { nickname: string; avatar?: string };
  /** The county with all that it lies in. */
  districts: string;
  /** What the mall keeps of the sales, in thousandths. */
  transfer_rate: number | null;
}
export const USUAL_RATE = 50;
/** Below it a merchant would gain by buying from their own shop with recharged money. */
export const LEAST_RATE = RECHARGE_BRINGS;
export const MOST_RATE = 1000;
export const RATE_RANGE = `费率是${LEAST_RATE}到${MOST_RATE}的整数`;

/** Those who wait come first. */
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

/** Accepts an application with status 1, or refuses it with 2; `user_id` is its own id. Of `form` only rate and reason count. */
export const answerMerchant = mall<{ type: 1; status: 1 | 2; form: MerchantReview; user_id: number }>(
  'app_admin.review_switch',
);
