import { mall } from '../../base/call';
import type { Switch } from '../pages/config';
import type { FormEntry } from '../pages/form';
import type { FormItem } from '../pages/formField';
import type { MallGoods } from '../goods/goods';

/** What somebody can do to become a distributor. */
export type ShareTask = 'one_consume' | 'total_consume' | 'buy_goods';

/** What somebody must have spent to become a distributor, in yuan: at once, or altogether. */
export const DISTRIBUTOR_SPENDS = { once: 299, altogether: 599 };

/** How residents become distributors. */
export interface ShareSetting {
  /** "2" and "4": by a form. "3": at once. 5: by itself, with one tap. Any other: with one tap. */
  share_condition: number | string;
  new_become_condition: ShareTask[];
  /** In yuan: what one purchase has to reach, and what all of them together. */
  auto_share_val: string;
  total_consume: string;
  /** 1: any goods. 2: some goods. 3: those of some categories. */
  share_goods_status: number;
  is_show_share_level: Switch;
  /** Behind the head of the center, and on top of what comes before it; empty without one. */
  pic_url_home_head: string;
  pic_url_status: string;
  /** 1: the application asks what the mall's own form does. */
  form_status: Switch;
  form: FormItem[];
}

/** Whether one becomes a distributor by a form, or with one tap. */
export const asksForm = ({ share_condition }: Partial<ShareSetting>) =>
  ['2', '4'].includes(String(share_condition));

type Word =
  | ('share_name' | 'parent_name' | 'level_name' | 'can_be_presented' | 'cash' | 'already_presented')
  | ('order_money_un' | 'one_share' | 'second_share' | 'three_share');
type Menu = 'money' | 'order' | 'cash' | 'team' | 'qrcode';

/** What the mall calls something; an empty name stands for its default. */
interface Called {
  name: string;
  default: string;
}
export interface ShareWording {
  words: Record<Word, Called>;
  menus: Record<Menu, { icon: string; name: string }>;
  apply: { share_apply: Called };
}
export const called = (word?: Called) => word?.name || word?.default || '';

/** How far somebody is on the way to being a distributor. */
export const shareStatus = {
  waiting: 0,
  distributor: 1,
  mayApply: 2,
  before: 3,
  refused: 4,
  removed: 5,
  closed: 6,
} as const;
export type ShareStatus = (typeof shareStatus)[keyof typeof shareStatus];

export interface ShareTold {
  status: ShareStatus;
  /** The task by which somebody may apply; empty before one is done. */
  becomeCondition: ShareTask | '';
  template_message: string[];
  /** Missing for who has never applied. */
  share?: {
    name: string;
    mobile: string;
    /** When the office has answered, and when it has removed them; empty until then. */
    apply_at: string;
    deleted_at: string;
    reason: string;
  };
  /** In yuan: the largest purchase, and all of them. */
  orderPrice: string | null;
  totalOrderPrice: string | null;
  /** What has to be bought, where not anything counts. */
  goodsList: MallGoods[];
  catList: { label: string; value: number }[];
  /** Whoever was refused or removed may try again. */
  is_can_apply: boolean;
}
export const shareStatusNow = mall<void, ShareTold>('share.new_apply_status', { method: 'GET' });

/** What has to be bought for a task, by the setting's `share_goods_status`. */
export const taskGoods = (status?: number) =>
  status === 1 ? '任意商品' : status === 3 ? '指定分类' : '指定商品';

/** A task that is done, as a sentence. */
export function taskDone(task: ShareTask, setting: Partial<ShareSetting>) {
  if (task === 'one_consume') return `单次消费达到${setting.auto_share_val}元`;
  if (task === 'total_consume') return `累计消费达到${setting.total_consume}元`;
  return `购买${taskGoods(setting.share_goods_status)}`;
}

/** How much of a sum is reached, in percent; nothing is known of somebody who hasn't bought anything. */
export const reached = (sum?: string | null, target = '0') =>
  sum == null ? 0 : Number(target) ? (Number(sum) / Number(target)) * 100 : 100;

/** Some write their number with a 0 before it. */
export const isMobile = (text: string) => /^0?1\d{10}$/.test(text);

/** Without the mall's form where it asks for one, the answer is exactly this. */
export const FORM_MISSING = '请填写表单';

export const applyToShare = mall<{ name: string; mobile: string; agree?: 1; form?: FormEntry[] }, string>(
  'share.apply',
  { worded: true, once: true },
);

/** What an agreement says. */
export const shareAgreement = mall<void, { agreement: string }>('share.config', { method: 'GET' });

/** A way to earn besides, where the mall has it; an empty name stands for the usual one. */
interface Entrance {
  form?: { entry_bonus: string };
  /** What somebody has earned by it, in yuan. */
  all_bonus?: string;
}
/** What somebody has earned, in yuan: free, paid out, pending; held and paid out; free, held and paid out. */
export interface ShareFigures {
  money: string;
  cash_money: string;
  order_money_un: string;
  total_cash: string;
  total_money: string;
  /** What the orders cost that have brought it. */
  order_money: string;
  team_count: number;
  level_name: string;
}
export interface ShareCenter {
  list: ShareFigures;
  bonus_setting?: { list: Entrance & { is_bonus: Switch } };
  stock_setting?: Entrance & { is_stock: Switch };
  region_setting?: Entrance & { is_region: Switch };
}
export const shareIndex = mall<void, ShareCenter>('share.index', { method: 'GET' });
