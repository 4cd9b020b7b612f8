import { mall } from '../../base/call';
import type { Switch } from '../pages/config';
import type { FormEntry } from '../pages/form';
import type { FormItem } from '../pages/formField';
import type { MallGoods } from '../goods/goods';

// As in the mall's calls, names with `share` are about distributors, not about sharing links.

/**
 * The purchases by which a user may become a distributor: a single one that reaches an amount, all together, or certain
 * goods.
 */
export type ShareTask = 'one_consume' | 'total_consume' | 'buy_goods';

/**
 * The spending with which a user may become a distributor, in yuan: in a single purchase, or in total. These are the
 * local mall's values: the app reads `auto_share_val` and `total_consume` from the settings.
 */
export const DISTRIBUTOR_MIN_SPENDING = { once: 299, altogether: 599 };

/** The mall's rules for becoming a distributor. */
export interface ShareSetting {
  /**
   * How users become distributors once they meet the conditions:
   *
   * - 0: not at all
   * - 2 and 4: they apply by a form, and the office decides
   * - 3: they apply by a tap, and are accepted at once
   * - any other: they apply by a tap, and the office decides. With 5 the pages call this "自动" (automatic).
   */
  share_condition: number | string;
  /** The purchases that this mall accepts as a condition; one of them is enough. */
  new_become_condition: ShareTask[];
  /** The minimum of a single purchase and of all purchases, in yuan. */
  auto_share_val: string;
  total_consume: string;
  /** The goods that have to be bought: 1 any, 2 certain goods, 3 goods of certain categories. */
  share_goods_status: number;
  /** 1: the distributor's center shows their level. */
  is_show_share_level: Switch;
  /** The pictures behind the head of the distributor's center, and above the page for applicants; may be empty. */
  pic_url_home_head: string;
  pic_url_status: string;
  /** 1: the application includes the mall's own `form`. */
  form_status: Switch;
  form: FormItem[];
}

/** Whether users apply by a form, and not by a tap. */
export const asksForm = ({ share_condition }: Partial<ShareSetting>) =>
  ['2', '4'].includes(String(share_condition));

/**
 * The words that a mall can replace by its own:
 *
 * - share_name: a distributor, level_name: their level, parent_name: the user who has invited them
 * - can_be_presented: earnings that can be paid out, cash: a payout, already_presented: the earnings paid out
 * - order_money_un: earnings from orders that aren't completed
 * - one_share, second_share, three_share: the levels of a distributor's team
 */
type Word =
  | ('share_name' | 'parent_name' | 'level_name' | 'can_be_presented' | 'cash' | 'already_presented')
  | ('order_money_un' | 'one_share' | 'second_share' | 'three_share');
/** The menu entries that a mall can rename: earnings, orders, payouts, the team, and the poster with a QR code. */
type Menu = 'money' | 'order' | 'cash' | 'team' | 'qrcode';

/** The mall's own word for something; if `name` is empty, the default is used. */
interface Called {
  name: string;
  default: string;
}
/** The mall's own words about distributors. */
export interface ShareWording {
  words: Record<Word, Called>;
  menus: Record<Menu, { icon: string; name: string }>;
  /** The title of the page on which users apply. */
  apply: { share_apply: Called };
}
export const customWord = (word?: Called) => word?.name || word?.default || '';

/** The steps on the way to becoming a distributor. */
export const shareStatus = {
  /** The application is pending. */
  waiting: 0,
  distributor: 1,
  /** The conditions are met, and the user hasn't applied yet. */
  mayApply: 2,
  /** The user hasn't met the conditions yet. */
  before: 3,
  refused: 4,
  /** The office has removed the distributor. */
  removed: 5,
  /** The mall takes no distributors. */
  closed: 6,
} as const;
export type ShareStatus = (typeof shareStatus)[keyof typeof shareStatus];

/** The state of the user as a distributor or applicant, and what they have bought for it. */
export interface ShareTold {
  status: ShareStatus;
  /** The kind of purchase that entitles the user to apply; empty if there was none. */
  becomeCondition: ShareTask | '';
  template_message: string[];
  /** Missing if the user has never applied. */
  share?: {
    name: string;
    mobile: string;
    /** When the office has answered the application; empty until then. */
    apply_at: string;
    /** When the office has removed the distributor; empty if it hasn't. */
    deleted_at: string;
    /** Why the office has refused the application, or removed the distributor. */
    reason: string;
  };
  /** The user's largest purchase, and the sum of all, in yuan. */
  orderPrice: string | null;
  totalOrderPrice: string | null;
  /** The goods or the categories that have to be bought; empty if all goods count. */
  goodsList: MallGoods[];
  catList: { label: string; value: number }[];
  /** Whether a refused or removed user may apply again. */
  is_can_apply: boolean;
}
export const shareStatusNow = mall<void, ShareTold>('share.new_apply_status', { method: 'GET' });

/** The text for the goods that have to be bought; `status` is the `share_goods_status` of the settings. */
export const taskGoodsText = (status?: number) =>
  status === 1 ? '任意商品' : status === 3 ? '指定分类' : '指定商品';

/** A completed task as a sentence. */
export function taskDone(task: ShareTask, setting: Partial<ShareSetting>) {
  if (task === 'one_consume') return `单次消费达到${setting.auto_share_val}元`;
  if (task === 'total_consume') return `累计消费达到${setting.total_consume}元`;
  return `购买${taskGoodsText(setting.share_goods_status)}`;
}

/**
 * The percentage of `target` that a sum has reached. `sum` is missing for users who haven't bought anything. With the
 * target 0 any purchase is enough.
 */
export const percentReached = (sum?: string | null, target = '0') =>
  sum == null ? 0 : Number(target) ? (Number(sum) / Number(target)) * 100 : 100;

/** Whether a text is a mobile number, which may begin with a 0. Unlike `phoneReg`, it accepts no landline. */
export const isMobile = (text: string) => /^0?1\d{10}$/.test(text);

/** The server's message if the mall's own form is missing in an application. */
export const FORM_MISSING = '请填写表单';

/** Applies as a distributor; `agree` 1: the user accepts the agreement. */
export const applyToShare = mall<{ name: string; mobile: string; agree?: 1; form?: FormEntry[] }, string>(
  'share.apply',
  { worded: true, once: true },
);

/** The text of the agreement for distributors. */
export const shareAgreement = mall<void, { agreement: string }>('share.config', { method: 'GET' });

/** The entrance to another role in which users earn money, if the mall has it. */
interface Entrance {
  /** The name of the entrance; if it is empty, the app uses its own. */
  form?: { entry_bonus: string };
  /** The user's earnings in this role, in yuan. */
  all_bonus?: string;
}
/** A distributor's earnings, in yuan. */
export interface ShareFigures {
  /** Can be paid out. */
  money: string;
  /** Paid out. */
  cash_money: string;
  /** Expected from orders that aren't completed. */
  order_money_un: string;
  /** Paid out, or asked for in a payout. */
  total_cash: string;
  /** All earnings except for the expected ones. */
  total_money: string;
  /** The price of the orders that have earned commissions. */
  order_money: string;
  team_count: number;
  level_name: string;
}
/** The distributor's center, with the entrances for captains of teams, shareholders and agents of a region. */
export interface ShareCenter {
  list: ShareFigures;
  bonus_setting?: { list: Entrance & { is_bonus: Switch } };
  stock_setting?: Entrance & { is_stock: Switch };
  region_setting?: Entrance & { is_region: Switch };
}
export const shareIndex = mall<void, ShareCenter>('share.index', { method: 'GET' });
