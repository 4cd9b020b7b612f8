import { mall } from '../../base/call';
import type { Switch } from './config';
import type { DiyItem, TemplateLink } from './template';

/** A length as the operator writes it, in layout units. */
type Size = number | string;

/** An entry of the user center's menu, which is a link. */
export interface MenuEntry {
  name: string;
  icon_url: string;
  link_url: string;
  open_type: string;
  params?: TemplateLink['params'];
  /** What it stands under in the menu, with its neighbours of the same group. */
  group?: string;
}

/** An entry of an order bar, with how many orders wait there. */
export interface OrderEntry extends MenuEntry {
  num?: number;
}

/** What a block stands on: a colour with `bg_style` 1, else a picture that fills it. */
export interface BlockGround {
  /** Room above the block. */
  margin?: Size;
  bg?: Switch;
  bg_style?: Switch;
  bg_color?: string;
  bg_pic?: string;
}

interface CountLook {
  number_color?: string;
  number_size?: Size;
  title_color?: string;
  title_size?: Size;
}

/** The way to the addresses. `mode` 1: a button at the upper right. 2: an icon beside the name. */
export interface AddressWay {
  status?: Switch;
  mode?: Switch;
  /** 1: with the picture. */
  style?: Switch;
  pic_url?: string;
  text_color?: string;
  bg_color?: string;
  top_margin?: Size;
  /** 1: framed in `border_color`, open on the right. */
  border?: Switch;
  border_color?: string;
}

export interface UserBlock {
  /** 1: a coloured area. 2: the picture `top_pic_url`. Without one the page's own colour shows. */
  bg_style?: Switch;
  /** Its shape: 1 flat, 2 with concave lower corners, 3 an arc. */
  mode?: Switch;
  bg_color?: string;
  top_pic_url?: string;
  /** Counted for a header bar of 176. */
  bg_height?: Size;
  img_height?: Size;
  /** 1: the picture beside the words. 2: above them. 3: all on a card. */
  top_style?: Switch;
  top_size?: Size;
  top_margin?: Size;
  card_color?: string;
  nickname_color?: string;
  nickname_size?: Size;
  /** 1 outlined, 2 plain, 3 filled. */
  login_style?: Switch;
  login_color?: string;
  /** 1: `code_pic` opens the pay code. */
  code?: Switch;
  code_pic?: string;
  /** The badge of those without a level. */
  member_pic_url?: string;
  general_user_text?: string;
  address?: AddressWay;
}

export interface FootBlock extends BlockGround, CountLook {
  /** Other than 2: two counts without a card of their own, at the right. */
  layout?: Switch;
  /** 1: the number above the title. 2: beside it. */
  style?: Switch;
  /** 1: with icons. */
  mode?: Switch;
  favorite_icon?: string;
  foot_icon?: string;
  card?: Switch;
  card_color?: string;
  card_margin?: Size;
  line_color?: string;
}

export interface AccountBlock extends BlockGround, CountLook {
  /** 1: tiles. 2: a row on a card. Anything else: a row without one. */
  mode?: Switch;
  integral?: Switch;
  balance?: Switch;
  coupon?: Switch;
  card?: Switch;
  integral_icon?: string;
  balance_icon?: string;
  coupon_icon?: string;
  card_icon?: string;
  /** The tiles' colours. */
  integral_color?: string;
  balance_color?: string;
  coupon_color?: string;
  card_color?: string;
  show_icon?: Switch;
  card_bg?: string;
  card_margin?: Size;
  /** Where the points lead. */
  integer_page_url?: string;
  /** Without it the mall has no balance. */
  recharge_setting?: { status: Switch };
}

export interface OrderBlock extends BlockGround {
  /** 2: on a card of the full width. 3: low, and without room around it. */
  mode?: Switch;
  card_margin?: Size;
  icon_color?: string;
  icon_size?: Size;
  title_color?: string;
  title_size?: Size;
  order_bar?: OrderEntry[];
}

export interface MenuBlock extends Pick<BlockGround, 'margin'> {
  menus: MenuEntry[];
  show_title?: Switch;
  title?: string;
  title_color?: string;
  title_size?: Size;
  /** 1: rows. 2: a grid. */
  title_style?: Switch;
  card?: Switch;
  /** 0: the title stands above the card. */
  titleInCard?: Switch;
  card_bg?: string;
  card_margin?: Size;
  text_color?: string;
}

export interface SvipBlock extends BlockGround {
  card_margin?: Size;
}

/** The page behind the blocks: sizes in per cent, the rest as styles have it. */
export interface CenterGround {
  backgroundColor?: string;
  backgroundPicUrl?: string;
  backgroundWidth?: number;
  backgroundHeight?: number;
  repeatText?: string;
  positionText?: string;
}

/** The blocks that only the user center has, by their kind. */
export interface UserBlocks {
  user: UserBlock;
  foot: FootBlock;
  account: AccountBlock;
  order: OrderBlock;
  menu: MenuBlock;
  svip: SvipBlock;
}

export type CenterItem =
  | { [Kind in keyof UserBlocks]: { id: Kind; data: UserBlocks[Kind] } }[keyof UserBlocks]
  | { id: 'background'; data: CenterGround }
  | Exclude<DiyItem, { id: 'background' }>;

/** The older form of a user center: switches for parts that always stand in the same order. */
export interface FixedCenter {
  top_style?: Switch;
  top_pic_url?: string;
  member_pic_url?: string;
  address?: AddressWay;
  user_name_color?: string;
  is_foot_bar_status?: Switch;
  foot_bar?: { icon_url: string; name: string }[];
  account_bar?: { status: Switch };
  is_order_bar_status?: Switch;
  order_bar?: OrderEntry[];
  is_menu_status?: Switch;
  menu_title?: string;
  menus?: MenuEntry[];
  /** 1: rows. 2: a grid. */
  menu_style?: Switch;
}

/** What the mall's operator has put together for the user center; a visitor's has no counts of orders. */
export const userCenterConfig = mall<
  void,
  { config?: { user_center?: CenterItem[] | FixedCenter; user_center_title?: string } }
>('user.config');
