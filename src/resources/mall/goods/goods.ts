import { mall } from '../../base/call';
import { centsOf, centsText, moneyText } from '../../base/format';
import type { Sorting } from '../../base/sortOrder';
import type { BookableDay, FormGoods } from './bookedDays';
import type { MallCoupon } from '../people/coupon';
import type { SaleMarks, Sign } from '../sale';

/**
 * Amounts in yuan, sent as texts with two decimals; the rules below calculate in cents. Some servers send goods' prices
 * as numbers: `yuanText` shows both.
 */
type Yuan = string;

/** An option of a spec group: "燕麦色". Only the options of the first group have pictures. */
export interface AttrOption {
  /** The id of the option; in other records `attr_id` is the id of a variant. */
  attr_id: number;
  attr_name: string;
  pic_url: string;
}

/** A spec group of goods, such as colour or size. */
export interface AttrGroup {
  attr_group_id: number;
  attr_group_name: string;
  attr_list: AttrOption[];
}

/** A variant of goods, with one option of each spec group. */
export interface GoodsAttr {
  id: number;
  goods_id: number;
  attr_list: Pick<AttrGroup & AttrOption, 'attr_group_id' | 'attr_group_name' | 'attr_id' | 'attr_name'>[];
  stock: number;
  price: Yuan;
  /** The price for members. */
  price_member: Yuan;
  /** The price in the mall's points, in addition to the money; only in some sales. */
  integral?: number;
  /** The days that can be booked, only for such goods. */
  date?: BookableDay[];
  /** Set if the shop has deleted the variant: only orders and carts that contain it still load it. */
  gone?: true;
}

/** The name of the only option of goods without a choice; it isn't shown. */
export const ONLY_OPTION = '默认';

/** The chosen options of a variant as a text, "燕麦色、中号"; empty if there was nothing to choose. */
export const optionNames = ({ attr_list = [] }: { attr_list?: Pick<AttrOption, 'attr_name'>[] }) =>
  attr_list
    .map(({ attr_name }) => attr_name)
    .filter((name) => name !== ONLY_OPTION)
    .join('、');

/** The chosen options with the names of their spec groups: "口味:三鲜 规格:5斤装" */
export const optionsText = ({
  attr_list = [],
}: {
  attr_list?: Pick<AttrGroup & AttrOption, 'attr_group_name' | 'attr_name'>[];
}) =>
  attr_list
    .filter(({ attr_name }) => attr_name !== ONLY_OPTION)
    .map(({ attr_group_name, attr_name }) => `${attr_group_name}:${attr_name}`)
    .join(' ');

/** "ecard": codes, which aren't sent; "form-goods": services and places that are booked, some by the day. */
export type GoodsType = 'goods' | 'ecard' | 'form-goods';

/** The mall's approval of a merchant's goods. */
export const approvals = { notRequested: 0, pending: 1, approved: 2, refused: 3 } as const;
export type Approval = (typeof approvals)[keyof typeof approvals];

/**
 * Goods as the mall's lists contain them, with the fields that their sale adds (`SaleMarks`). If a field is missing,
 * there is nothing special about the goods.
 */
export interface MallGoods extends Partial<SaleMarks> {
  id: number;
  /** The id of the merchant's shop; 0 or missing for the mall. */
  mch_id?: number;
  type?: GoodsType;
  /** The sale that the goods belong to; empty for ordinary goods. */
  sign?: Sign | '';
  page_url?: string;
  name: string;
  cover_pic: string;
  video_url?: string;
  price: Yuan;
  original_price?: Yuan;
  /** 1: there is no price; buyers have to ask for it. */
  is_negotiable?: 0 | 1;
  /** 1: this user pays `level_price`, the price for members. */
  is_level?: 0 | 1;
  level_price?: Yuan;
  /**
   * `discount` is the price for holders of the paid member card, in tenths of the usual one: "9.5", or empty.
   * `is_vip_card_user` 1: this user has the card.
   */
  vip_card_appoint?: { discount: string; is_vip_card_user: 0 | 1 };
  sales?: number;
  unit?: string;
  /** Both are the stock of all variants together: lists send the first, pages of goods the second. */
  goods_stock?: number;
  goods_num?: number;
  /** `false`: this user isn't allowed to buy the goods. */
  buy_goods_auth?: boolean;
  /** `status` 1: this user can buy `rest_number` more pieces; `text` is the message if they want more. */
  limit_buy?: { status: 0 | 1; rest_number: number; text: string };
  /** The shop has taken the goods off sale. */
  is_finish_sell?: boolean;
}

/** The fields that are needed to choose a variant and a quantity. */
export interface GoodsToPick extends MallGoods {
  attr_groups: AttrGroup[];
  attr: GoodsAttr[];
  form_goods?: FormGoods;
  price_min?: Yuan;
  price_max?: Yuan;
  price_member_min?: Yuan;
  price_member_max?: Yuan;
  /** 1: this user pays the price for members, 2: only other users do, 0: there is no such price. */
  level_show?: 0 | 1 | 2;
  /** The minimum quantity of an order. */
  min_number?: number;
  /** Seconds until the sale starts. */
  sell_time?: number;
  /** 1: the user has asked to be reminded of the start. */
  is_remind?: 0 | 1;
  /** The messages that the user is asked to allow, so that the mall can remind them. */
  template_message_list?: string[];
}

/** A coupon or service; some malls only send its name. */
export type Named = string | { name: string; pic?: string };

/** Goods as their own page shows them. */
export interface GoodsDetail extends GoodsToPick {
  /** The page of the goods; if the server leaves it out, the app fills in the page that has loaded them. */
  page_url: string;
  subtitle: string;
  /** 1: marked as new. */
  newtime?: 0 | 1;
  pic_url: { pic_url: string }[];
  /** 1: the number of sales is shown. */
  is_sales?: 0 | 1;
  favorite?: boolean;
  goods_coupon_center?: MallCoupon[];
  services?: Named[];
  /** The shop's guarantee, and a picture for it. */
  guarantee_title?: string;
  guarantee_pic?: string;
  /** The technical data of the goods, and their heading. */
  param_name?: string;
  param_content?: { label: string; value: string }[];
  /**
   * The delivery in words; empty if there is nothing to say. `limit` is the shop's remark on it, such as
   * "冷冻食品，不走快递".
   */
  goods_marketing?: { limit: string; shipping: string; pickup: string };
  /** The freight in yuan; some malls send a text about the delivery. */
  express?: string;
  /** Rewards for buying the goods. For coupons and cards some malls only send their number, or a text. */
  goods_marketing_award?: {
    integral: string;
    coupon: Named[] | string;
    card: Named[] | string;
    balance: string;
  };
  app_share_title?: string;
  app_share_pic?: string;
  /** 1: a link to the goods' video can be shared. */
  is_video_number?: 0 | 1;
  /** The page with ready texts and pictures for sharing the goods. */
  extra_quick_share?: { url: string };
  /** Rich text. */
  detail: string;
  plugin_extra?: SaleInfoOfGoods;
  goods_activity?: ActivitiesOfGoods;
}

/** The pictures of some goods; if they have none, the cover from lists. */
export const picturesOf = ({ pic_url, cover_pic }: Pick<MallGoods, 'cover_pic'> & Partial<GoodsDetail>) =>
  pic_url?.length ? pic_url.map(({ pic_url }) => pic_url) : [cover_pic];

/* eslint-disable @typescript-eslint/no-empty-object-type */
/** Fields that sales add to goods, besides their price. Each sale extends this interface. */
export interface SaleInfoOfGoods {}
/** Fields of offers that apply to the whole mall, such as discounts for large orders. */
export interface ActivitiesOfGoods {}
/* eslint-enable */

export const isMemberPrice = ({ level_show }: Pick<GoodsToPick, 'level_show'>) => level_show === 1;

/** The price for holders of the member card, in cents; `discount` is in tenths of the price. */
export const cardPrice = (cents: number, discount: string) => Math.round((cents * Number(discount)) / 10);

type Priced = Pick<GoodsToPick, 'level_show'> & Partial<Pick<MallGoods, 'vip_card_appoint'>>;

/** The price that this user pays: with the member card, if they hold it. */
export function priceWithCard({ vip_card_appoint: card }: Priced, yuan: Yuan) {
  if (!card?.discount || !card.is_vip_card_user) return moneyText(yuan);
  return centsText(cardPrice(centsOf(yuan), card.discount));
}

/** Whether this user pays less than others. */
export const paysLess = (goods: Priced) =>
  isMemberPrice(goods) ||
  Boolean(goods.vip_card_appoint?.discount && goods.vip_card_appoint.is_vip_card_user);

/**
 * The lowest and the highest price of all variants, for members or for everyone. Records without a range have one
 * price.
 */
export function priceRange(goods: GoodsToPick, forMembers = false): [least: string, most: string] {
  const { price_min = goods.price, price_max = price_min } = goods;
  const { price_member_min = price_min, price_member_max = price_max } = goods;
  return forMembers ? [price_member_min, price_member_max] : [price_min, price_max];
}

/** The price of one piece of a variant for this user. */
export const priceOf = (goods: Priced, attr: GoodsAttr) =>
  priceWithCard(goods, isMemberPrice(goods) ? attr.price_member : attr.price);

/** Whether goods can be put into a cart. Codes, bookings, and goods without a price can't. */
export const fitsCart = ({ type = 'goods', is_negotiable }: Pick<MallGoods, 'type' | 'is_negotiable'>) =>
  type === 'goods' && !is_negotiable;

/** The button's text if the goods can't be bought now; empty if they can. In a sale that has ended, `attr` is empty. */
export function endedText(goods: Pick<GoodsToPick, 'is_finish_sell' | 'attr' | 'goods_num'>) {
  if (goods.is_finish_sell) return '商品已下架';
  if (!goods.attr.length) return '活动已结束';
  return totalStock(goods) ? '' : '已售罄';
}

export const NOT_ALLOWED_TO_BUY = '您暂无权限购买该商品';

/** Whether this user is allowed to buy the goods: the mall can restrict that. */
export const mayBuy = ({ buy_goods_auth = true }: Pick<MallGoods, 'buy_goods_auth'>) =>
  Boolean(buy_goods_auth);

/** The stock of all variants together. */
export const totalStock = ({ goods_num, attr }: Pick<GoodsToPick, 'goods_num' | 'attr'>) =>
  goods_num ?? attr.reduce((sum, { stock }) => sum + stock, 0);

/** The minimum quantity of an order. */
export const minQuantity = ({ min_number }: Pick<GoodsToPick, 'min_number'>) => Math.max(1, min_number || 1);

type Limited = Pick<GoodsToPick, 'limit_buy'>;
/** The maximum quantity for a user, if `stock` pieces are available. `limit_buy.status` 1: the user has a limit. */
export const maxQuantity = ({ limit_buy }: Limited, stock: number) =>
  limit_buy?.status === 1 ? Math.min(stock, limit_buy.rest_number) : stock;
/** The message for a user who wants more pieces than their limit; undefined if `num` is within it. */
export const overLimitText = ({ limit_buy }: Limited, num: number) =>
  limit_buy?.status === 1 && num > limit_buy.rest_number ? limit_buy.text : undefined;

type Limits = Pick<
  GoodsToPick,
  'buy_goods_auth' | 'is_finish_sell' | 'is_negotiable' | 'min_number' | 'unit' | 'limit_buy' | 'type'
>;

/** For `whyCannotBuy`: in a cart, the number of pieces may be below the goods' minimum. */
export const FOR_CART = true;

/**
 * The message if this user can't buy `num` pieces of a variant; undefined if they can. In a cart the quantity may be
 * below the minimum.
 */
export function whyCannotBuy(
  goods: Limits,
  { stock }: Pick<GoodsAttr, 'stock'>,
  num: number,
  forCart = false,
) {
  if (goods.is_finish_sell) return '该商品已下架';
  if (!mayBuy(goods)) return NOT_ALLOWED_TO_BUY;
  if (forCart && goods.type === 'ecard') return '虚拟商品不允许加入购物车';
  if (goods.is_negotiable) return '该商品价格面议，请联系客服';
  if (forCart && !fitsCart(goods)) return '该商品需要预约，不能加入购物车';
  if (!forCart && num < minQuantity(goods)) return `该商品${minQuantity(goods)}${goods.unit ?? ''}起售`;
  return num > stock ? '库存不足' : overLimitText(goods, num);
}

/**
 * Loads goods for their page. `plugin` is the sale whose page has led here, or "mall". With a `sign` the goods have
 * that sale's price.
 */
export const goodsDetail = mall<
  { id: number | string; plugin: string; sign?: string },
  { goods: GoodsDetail }
>('goods.detail', { gone: { goods: '商品不存在' }, method: 'GET' });

/**
 * Requests the publication of goods' video. `articleUrl` then asks for its link: `url` is empty until it is published.
 */
export const addMaterial = mall<{ goods_id: number }, { media_id: number }>('goods.addMaterial', {
  method: 'GET',
  changes: true,
});
export const articleUrl = mall<{ media_id: number }, { url: string }>('goods.articleUrl', { method: 'GET' });

/**
 * Loads the fields of goods that are needed to choose a variant, and that lists don't have. Some servers also send the
 * fields that lists have. With a `cart_id`, prices and stock are those of the cart line's sale.
 */
export const goodsAttr = mall<
  { id: number; mch_id: number | string; cart_id?: number },
  Pick<GoodsToPick, 'attr_groups' | 'attr'> & Partial<GoodsToPick>
>('goods.attr', { method: 'GET' });

/** One page of a list in the mall. */
export interface MallPage<T> {
  list: T[];
  pagination: { page_count: number };
}

/** Filters for a list of goods; missing ones don't apply. */
export interface GoodsFilter extends Partial<Sorting> {
  /** Words in the name, in any order. */
  keyword?: string;
  cat_id?: number | string;
  /** Only goods that this coupon can be used for. */
  coupon_id?: number | string;
  mch_id?: number | string;
  /** Only merchants' goods ("mch"), goods with a member price ("member"), or goods of the sale with this sign. */
  sign?: string;
}

/** `cat_id` is empty for goods of all categories. */
export const goodsList = mall<
  GoodsFilter & { cat_id: number | string; page: number; size?: number },
  MallPage<MallGoods>
>('default.goods_list', { method: 'GET' });

/** The goods most in demand; `sort` is the rank, counted from 1. */
export interface HotGoods {
  sort: number;
  cover_pic: string;
  title: string;
  url: string;
}
export const hotGoods = mall<void, { list: HotGoods[] }>('goods.hot', { method: 'GET' });

/** The style of the heading above recommended goods. */
export interface RecommendStyle {
  text: string;
  text_color: string;
  pic_url: string;
  list_style: number;
}

/** Recommended goods: on the page of the goods `goods_id`, after a payment, or after a review. */
export const recommendedGoods = mall<
  { goods_id?: number; type: 'goods' | 'order_pay' | 'order_comment' },
  { list: MallGoods[]; comment_style: RecommendStyle }
>('goods.new_recommend', { method: 'GET' });

/** A neighbour's recent purchase. */
export interface RecentPurchase {
  avatar: string;
  /** "5分钟前" */
  time_str: string;
  /** "周**购买了…" */
  content: string;
}
export const recentPurchases = mall<void, RecentPurchase[]>('index.buy_data');
