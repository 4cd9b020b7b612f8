import { mall } from '../../base/call';
import type { Switch } from './config';
import type { DiyItem, TemplateLink } from './template';

// The user center of the mall consists of blocks, which the operator designs. A `Switch` is a code, as a number or
// text: unless its comment says otherwise, 1 shows what the field names.

/** A length that the operator has set, in layout units: the screen is 750 wide. */
type Size = number | string;

/** An entry of the user center's menu, with the page that it opens. */
export interface MenuEntry {
  name: string;
  icon_url: string;
  link_url: string;
  /** How the page opens, such as "navigate". */
  open_type: string;
  params?: TemplateLink['params'];
  /** The heading under which the entry stands, together with others of the same group. */
  group?: string;
}

/** An entry for a kind of orders, with the number of orders in it. */
export interface OrderEntry extends MenuEntry {
  num?: number;
}

/** The background of a block: a colour if `bg_style` is 1, else a picture. */
export interface BlockGround {
  /** The space above the block. */
  margin?: Size;
  /** 1: the block has a background. */
  bg?: Switch;
  bg_style?: Switch;
  bg_color?: string;
  bg_pic?: string;
}

/** The look of a block's numbers, and of the titles beside them. */
interface CountLook {
  number_color?: string;
  number_size?: Size;
  title_color?: string;
  title_size?: Size;
}

/** The link to the user's addresses. `mode` 1: a button in the upper right corner, 2: an icon beside the name. */
export interface AddressWay {
  status?: Switch;
  mode?: Switch;
  /** 1: shows the picture `pic_url`, any other: the app's own icon. */
  style?: Switch;
  pic_url?: string;
  text_color?: string;
  bg_color?: string;
  top_margin?: Size;
  /** 1: has a border, except for the right side. */
  border?: Switch;
  border_color?: string;
}

/** The block with the user's picture and name. */
export interface UserBlock {
  /** The background: 1 a coloured area, 2 the picture `top_pic_url`, any other none. */
  bg_style?: Switch;
  /** The shape of the coloured area: 1 flat, 2 with concave lower corners, 3 an arc. */
  mode?: Switch;
  bg_color?: string;
  top_pic_url?: string;
  /** The heights of the coloured area, and of the picture. Both include a header bar of 176. */
  bg_height?: Size;
  img_height?: Size;
  /** The place of the user's picture: 1 beside the texts, 2 above them, 3 with them on a card. */
  top_style?: Switch;
  /** The size of the user's picture, and the space above it. */
  top_size?: Size;
  top_margin?: Size;
  card_color?: string;
  nickname_color?: string;
  nickname_size?: Size;
  /** The login button: 1 outlined, 2 plain, 3 filled. */
  login_style?: Switch;
  login_color?: string;
  /** 1: shows `code_pic`, which opens the user's pay code. */
  code?: Switch;
  code_pic?: string;
  /** The badge of users without a member level: its icon, and its text. */
  member_pic_url?: string;
  general_user_text?: string;
  address?: AddressWay;
}

/** The block with the numbers of favourites and viewed goods. */
export interface FootBlock extends BlockGround, CountLook {
  /** 2: a block of its own; any other: two numbers on the right of the user block. */
  layout?: Switch;
  /** 1: the number is above the title, 2: beside it. */
  style?: Switch;
  /** 1: shows icons. */
  mode?: Switch;
  favorite_icon?: string;
  foot_icon?: string;
  /** 1: the numbers are on a card. */
  card?: Switch;
  card_color?: string;
  card_margin?: Size;
  /** The colour of the line between the numbers. */
  line_color?: string;
}

/** The block with the user's points, balance, coupons and cards. */
export interface AccountBlock extends BlockGround, CountLook {
  /** 1: tiles, 2: a row on a card, any other: a row without a card. */
  mode?: Switch;
  /** Which of the four numbers are shown. */
  integral?: Switch;
  balance?: Switch;
  coupon?: Switch;
  card?: Switch;
  integral_icon?: string;
  balance_icon?: string;
  coupon_icon?: string;
  card_icon?: string;
  /** The colours of the tiles. */
  integral_color?: string;
  balance_color?: string;
  coupon_color?: string;
  card_color?: string;
  show_icon?: Switch;
  card_bg?: string;
  card_margin?: Size;
  /** The page that opens from the points. */
  integer_page_url?: string;
  /** If it is missing, or its `status` is 0, the mall has no balance for its users. */
  recharge_setting?: { status: Switch };
}

/** The block with the user's orders, by their state. */
export interface OrderBlock extends BlockGround {
  /** 3: as wide as the page, and a little lower; any other: a card with space at its sides. */
  mode?: Switch;
  card_margin?: Size;
  icon_color?: string;
  icon_size?: Size;
  title_color?: string;
  title_size?: Size;
  order_bar?: OrderEntry[];
}

/** The block with the menu. */
export interface MenuBlock extends Pick<BlockGround, 'margin'> {
  menus: MenuEntry[];
  show_title?: Switch;
  title?: string;
  title_color?: string;
  title_size?: Size;
  /** The layout: 1 rows, 2 a grid. */
  title_style?: Switch;
  /** 1: the menu is on a card. */
  card?: Switch;
  /** 0: the title is above the card. */
  titleInCard?: Switch;
  card_bg?: string;
  card_margin?: Size;
  text_color?: string;
}

/** The banner of the paid member card. */
export interface SvipBlock extends BlockGround {
  card_margin?: Size;
}

/** The background of the whole page: its sizes are in percent, and `repeatText` and `positionText` are CSS values. */
export interface CenterGround {
  backgroundColor?: string;
  backgroundPicUrl?: string;
  backgroundWidth?: number;
  backgroundHeight?: number;
  repeatText?: string;
  positionText?: string;
}

/** The blocks that only exist in the user center, by their kind. */
export interface UserBlocks {
  user: UserBlock;
  foot: FootBlock;
  account: AccountBlock;
  order: OrderBlock;
  menu: MenuBlock;
  svip: SvipBlock;
}

/** A block of the user center: one of its own kinds, or a part that all of the mall's pages can have. */
export type CenterItem =
  | { [Kind in keyof UserBlocks]: { id: Kind; data: UserBlocks[Kind] } }[keyof UserBlocks]
  | { id: 'background'; data: CenterGround }
  | Exclude<DiyItem, { id: 'background' }>;

/**
 * The older format of a user center: settings for blocks in a fixed order. The blocks have the names of `UserBlocks`:
 * `is_foot_bar_status` shows the block `foot`.
 */
export interface FixedCenter {
  /** As in `UserBlock`. */
  top_style?: Switch;
  top_pic_url?: string;
  member_pic_url?: string;
  address?: AddressWay;
  user_name_color?: string;
  is_foot_bar_status?: Switch;
  /** The icons and names of the two numbers in that block. */
  foot_bar?: { icon_url: string; name: string }[];
  account_bar?: { status: Switch };
  is_order_bar_status?: Switch;
  order_bar?: OrderEntry[];
  is_menu_status?: Switch;
  menu_title?: string;
  menus?: MenuEntry[];
  /** The layout of the menu: 1 rows, 2 a grid. */
  menu_style?: Switch;
}

/** The user center as the mall's operator has designed it. For visitors the numbers of orders are missing. */
export const userCenterConfig = mall<
  void,
  { config?: { user_center?: CenterItem[] | FixedCenter; user_center_title?: string } }
>('user.config');
