import type { Switch } from './config';

/** What somebody can do to become a distributor. */
export type ShareTask = 'one_consume' | 'total_consume' | 'buy_goods';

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
}

type Word =
  | ('share_name' | 'parent_name' | 'level_name' | 'can_be_presented' | 'cash' | 'already_presented')
  | ('order_money_un' | 'one_share' | 'second_share' | 'three_share');
type Menu = 'money' | 'order' | 'cash' | 'team' | 'qrcode';

/** What the mall calls all that; an empty name stands for its default. */
export interface ShareWording {
  words: Record<Word, { name: string; default: string }>;
  menus: Record<Menu, { icon: string; name: string }>;
  apply: { share_apply: { name: string; default: string } };
}
