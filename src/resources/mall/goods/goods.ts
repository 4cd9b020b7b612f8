import { mall } from '../../base/call';
import { centsOf, centsText, moneyText } from '../../base/format';
import type { Sorting } from '../../base/sortOrder';
import type { BookableDay, FormGoods } from './bookedDays';
import type { MallCoupon } from '../people/coupon';
import type { SaleMarks, Sign } from '../sale';

/**
 * Money travels as text with two decimals, in yuan; the rules below count in cents. Some servers write the prices of
 * goods as numbers: who shows one takes `yuanText`.
 */
type Yuan = string;

/** One choice of a group: "燕麦色". Only those of the first group have pictures. */
export interface AttrOption {
  attr_id: number;
  attr_name: string;
  pic_url: string;
}

/** What can be chosen of some goods: a colour, a size. */
export interface AttrGroup {
  attr_group_id: number;
  attr_group_name: string;
  attr_list: AttrOption[];
}

/** A kind of goods that can be bought: one option of every group. */
export interface GoodsAttr {
  id: number;
  goods_id: number;
  attr_list: Pick<AttrGroup & AttrOption, 'attr_group_id' | 'attr_group_name' | 'attr_id' | 'attr_name'>[];
  stock: number;
  price: Yuan;
  price_member: Yuan;
  /** The mall's points that a sale asks beside the money. */
  integral?: number;
  /** Of goods that are booked. */
  date?: BookableDay[];
  /** The goods have it no more: only who holds it finds it still. */
  gone?: true;
}

/** What has been chosen of some goods, in words; empty where there was nothing to choose. */
export const kindOf = ({ attr_list = [] }: { attr_list?: Pick<AttrOption, 'attr_name'>[] }) =>
  attr_list
    .map(({ attr_name }) => attr_name)
    .filter((name) => name !== '默认')
    .join('、');

/** The same with what each is an option of: "口味:三鲜 规格:5斤装" */
export const optionsOf = ({
  attr_list = [],
}: {
  attr_list?: Pick<AttrGroup & AttrOption, 'attr_group_name' | 'attr_name'>[];
}) =>
  attr_list
    .filter(({ attr_name }) => attr_name !== '默认')
    .map(({ attr_group_name, attr_name }) => `${attr_group_name}:${attr_name}`)
    .join(' ');

/** "ecard" is nothing that could be sent; "form-goods" is booked. */
export type GoodsType = 'goods' | 'ecard' | 'form-goods';

/** Whether the mall lets a merchant offer some goods: 0 not asked, 1 waits, 2 agreed, 3 refused. */
export type Approval = 0 | 1 | 2 | 3;

/**
 * Goods as the mall's lists have them; those of a sale bring what it says of them. What is left out is as for all goods.
 */
export interface MallGoods extends Partial<SaleMarks> {
  id: number;
  /** 0, or none, stands for the mall itself. */
  mch_id?: number;
  type?: GoodsType;
  /** The sale that they stand in; empty for ordinary goods. */
  sign?: Sign | '';
  page_url?: string;
  name: string;
  cover_pic: string;
  video_url?: string;
  price: Yuan;
  original_price?: Yuan;
  /** 1: the price has to be asked for. */
  is_negotiable?: 0 | 1;
  /** 1: `level_price` is what this member pays. */
  is_level?: 0 | 1;
  level_price?: Yuan;
  /** What a holder of the member card pays of the price: "9.5", or empty. */
  vip_card_appoint?: { discount: string; is_vip_card_user: 0 | 1 };
  sales?: number;
  unit?: string;
  goods_stock?: number;
  /** All that there is, over all kinds. */
  goods_num?: number;
  /** `false`: this person may not buy them. */
  buy_goods_auth?: boolean;
  limit_buy?: { status: 0 | 1; rest_number: number; text: string };
  /** Off the shelf. */
  is_finish_sell?: boolean;
}

/** What is needed to choose of some goods, and to know how many one can have. */
export interface GoodsToPick extends MallGoods {
  attr_groups: AttrGroup[];
  attr: GoodsAttr[];
  form_goods?: FormGoods;
  price_min?: Yuan;
  price_max?: Yuan;
  price_member_min?: Yuan;
  price_member_max?: Yuan;
  /** 1: this person pays the member's price. 2: there is one, for others. */
  level_show?: 0 | 1 | 2;
  min_number?: number;
  /** Seconds until they can be bought. */
  sell_time?: number;
  /** 1: the caller has asked to be reminded of that. */
  is_remind?: 0 | 1;
  template_message_list?: string[];
}

/** Some malls write just the name. */
export type Named = string | { name: string; pic?: string };

export interface GoodsDetail extends GoodsToPick {
  /** Where a server leaves it out, it is the page that has asked. */
  page_url: string;
  subtitle: string;
  /** 1: new here. */
  newtime?: 0 | 1;
  pic_url: { pic_url: string }[];
  /** 1: `sales` shows. */
  is_sales?: 0 | 1;
  favorite?: boolean;
  goods_coupon_center?: MallCoupon[];
  services?: Named[];
  guarantee_title?: string;
  guarantee_pic?: string;
  param_name?: string;
  param_content?: { label: string; value: string }[];
  /** How they come home, in words; empty where there is nothing to say. */
  goods_marketing?: { limit: string; shipping: string; pickup: string };
  express?: string;
  /** What one gets for buying them. Some malls tell only how many coupons and cards, or say it in words. */
  goods_marketing_award?: {
    integral: string;
    coupon: Named[] | string;
    card: Named[] | string;
    balance: string;
  };
  app_share_title?: string;
  app_share_pic?: string;
  /** 1: a link to their video can be had, to pass it on. */
  is_video_number?: 0 | 1;
  /** The page with words and pictures about them, ready to be passed on. */
  extra_quick_share?: { url: string };
  /** Rich text. */
  detail: string;
  plugin_extra?: SaidOfGoods;
  goods_activity?: ActivitiesOfGoods;
}

/** Of some goods; without any of their own, the one that lists show. */
export const picturesOf = ({ pic_url, cover_pic }: Pick<MallGoods, 'cover_pic'> & Partial<GoodsDetail>) =>
  pic_url?.length ? pic_url.map(({ pic_url }) => pic_url) : [cover_pic];

/* eslint-disable @typescript-eslint/no-empty-object-type */
/** What sales say of some goods beside their own price; each adds its own record. */
export interface SaidOfGoods {}
/** The same for what the mall does for all its buyers. */
export interface ActivitiesOfGoods {}
/* eslint-enable */

export const isMemberPrice = ({ level_show }: Pick<GoodsToPick, 'level_show'>) => level_show === 1;

/** What a holder of the member card pays, in cents; `discount` is in tenths. */
export const cardPrice = (cents: number, discount: string) => Math.round((cents * Number(discount)) / 10);

type Priced = Pick<GoodsToPick, 'level_show'> & Partial<Pick<MallGoods, 'vip_card_appoint'>>;

/** A price for everybody, as this person pays it with the member card. */
export function withCard({ vip_card_appoint: card }: Priced, yuan: Yuan) {
  if (!card?.discount || !card.is_vip_card_user) return moneyText(yuan);
  return centsText(cardPrice(centsOf(yuan), card.discount));
}

/** This person pays less than others do. */
export const isCheaper = (goods: Priced) =>
  isMemberPrice(goods) ||
  Boolean(goods.vip_card_appoint?.discount && goods.vip_card_appoint.is_vip_card_user);

/** The least and the most that all kinds cost, for everybody or for members. Some records tell just one price. */
export function limitsOf(goods: GoodsToPick, forMembers = false): [least: string, most: string] {
  const { price_min = goods.price, price_max = price_min } = goods;
  const { price_member_min = price_min, price_member_max = price_max } = goods;
  return forMembers ? [price_member_min, price_member_max] : [price_min, price_max];
}

/** What this person pays for a piece of one kind. */
export const priceOf = (goods: Priced, attr: GoodsAttr) =>
  withCard(goods, isMemberPrice(goods) ? attr.price_member : attr.price);

/** The kinds that never wait in a cart: nothing to send, booked by the day, or priced on request. */
export const fitsCart = ({ type = 'goods', is_negotiable }: Pick<MallGoods, 'type' | 'is_negotiable'>) =>
  type === 'goods' && !is_negotiable;

/** Why nobody can buy some goods now, for the button that would; empty where one can. In a sale they may have no kind left. */
export function endedText(goods: Pick<GoodsToPick, 'is_finish_sell' | 'attr' | 'goods_num'>) {
  if (goods.is_finish_sell) return '商品已下架';
  if (!goods.attr.length) return '活动已结束';
  return allPieces(goods) ? '' : '已售罄';
}

export const NO_RIGHT = '您暂无权限购买该商品';

/** The mall names those who may not. */
export const mayBuy = ({ buy_goods_auth = true }: Pick<MallGoods, 'buy_goods_auth'>) =>
  Boolean(buy_goods_auth);

/** All pieces that there are, whatever kind they are of. */
export const allPieces = ({ goods_num, attr }: Pick<GoodsToPick, 'goods_num' | 'attr'>) =>
  goods_num ?? attr.reduce((sum, { stock }) => sum + stock, 0);

/** The fewest that are sold. */
export const leastOf = ({ min_number }: Pick<GoodsToPick, 'min_number'>) => Math.max(1, min_number || 1);

type Limited = Pick<GoodsToPick, 'limit_buy'>;
/** As many pieces as one person can have, of so many that there are. */
export const mostOf = ({ limit_buy }: Limited, stock: number) =>
  limit_buy?.status === 1 ? Math.min(stock, limit_buy.rest_number) : stock;
/** What somebody reads who wants more than that. */
export const overLimit = ({ limit_buy }: Limited, num: number) =>
  limit_buy?.status === 1 && num > limit_buy.rest_number ? limit_buy.text : undefined;

type Limits = Pick<
  GoodsToPick,
  'buy_goods_auth' | 'is_finish_sell' | 'is_negotiable' | 'min_number' | 'unit' | 'limit_buy' | 'type'
>;

/**
 * Why this person can't buy so many pieces of one kind, in the words for them; nothing when they can. A cart takes
 * fewer than the least that is sold.
 */
export function whyNot(goods: Limits, { stock }: Pick<GoodsAttr, 'stock'>, num: number, forCart = false) {
  if (goods.is_finish_sell) return '该商品已下架';
  if (!mayBuy(goods)) return NO_RIGHT;
  if (forCart && goods.type === 'ecard') return '虚拟商品不允许加入购物车';
  if (goods.is_negotiable) return '该商品价格面议，请联系客服';
  if (forCart && !fitsCart(goods)) return '该商品需要预约，不能加入购物车';
  if (!forCart && num < leastOf(goods)) return `该商品${leastOf(goods)}${goods.unit ?? ''}起售`;
  return num > stock ? '库存不足' : overLimit(goods, num);
}

/**
 * `plugin` "mall" for ordinary goods, or the sale that has brought them to the caller. With a `sign` they are as they
 * stand in that sale.
 */
export const goodsDetail = mall<
  { id: number | string; plugin: string; sign?: string },
  { goods: GoodsDetail }
>('goods.detail', { gone: { goods: '商品不存在' }, method: 'GET' });

/** Has the video of some goods published, and says what has come of it: `url` is empty until it is out. */
export const addMaterial = mall<{ goods_id: number }, { media_id: number }>('goods.addMaterial', {
  method: 'GET',
  changes: true,
});
export const articleUrl = mall<{ media_id: number }, { url: string }>('goods.articleUrl', { method: 'GET' });

/**
 * What a list doesn't say of some goods and it takes to choose of them; for a line of the cart, as its sale has them. Some
 * servers leave out what the list has said.
 */
export const goodsAttr = mall<
  { id: number; mch_id: number | string; cart_id?: number },
  Pick<GoodsToPick, 'attr_groups' | 'attr'> & Partial<GoodsToPick>
>('goods.attr', { method: 'GET' });

/** A page of a list of the mall. */
export interface MallPage<T> {
  list: T[];
  pagination: { page_count: number };
}

/** What a list of goods is asked for; what isn't named doesn't narrow it. */
export interface GoodsFilter extends Partial<Sorting> {
  /** Words that the name holds, in any order. */
  keyword?: string;
  cat_id?: number | string;
  /** Those that a coupon can be used for. */
  coupon_id?: number | string;
  mch_id?: number | string;
  /** "mch" for what merchants sell, or the sign of a sale. */
  sign?: string;
}

/** `cat_id` is empty for goods of all categories. */
export const goodsList = mall<
  GoodsFilter & { cat_id: number | string; page: number; size?: number },
  MallPage<MallGoods>
>('default.goods_list', { method: 'GET' });

/** The most wanted goods; `sort` counts from 1. */
export interface HotGoods {
  sort: number;
  cover_pic: string;
  title: string;
  url: string;
}
export const hotGoods = mall<void, { list: HotGoods[] }>('goods.hot', { method: 'GET' });

/** How the title over some recommended goods looks. */
export interface RecommendStyle {
  text: string;
  text_color: string;
  pic_url: string;
  list_style: number;
}

/** Goods that somebody might like who looks at `goods_id`, has paid, or has written a comment. */
export const recommendedGoods = mall<
  { goods_id?: number; type: 'goods' | 'order_pay' | 'order_comment' },
  { list: MallGoods[]; comment_style: RecommendStyle }
>('goods.new_recommend', { method: 'GET' });

/** What neighbours have just bought: "周** 刚刚购买了…". */
export interface RecentPurchase {
  avatar: string;
  time_str: string;
  content: string;
}
export const recentPurchases = mall<void, RecentPurchase[]>('index.buy_data');
