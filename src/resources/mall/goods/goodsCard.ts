import { isOn, type MallSetting } from '../pages/config';
import { mayBuy, NO_RIGHT, type MallGoods } from './goods';
import { nameOf } from './goodsName';
import { priceContent, yuanText } from './price';
import { isUsual, saleLine, saleEntry, saleTag } from '../sale';

type Switch = boolean | number | string;

/** -1 rows, 0 a strip that scrolls sideways, 1 one large card a line, 2 and 3 columns. */
export type ListStyle = -1 | 0 | 1 | 2 | 3;

/** How an operator's template wants goods to look. What it leaves open follows the mall's settings and design. */
export interface GoodsLook {
  listStyle?: ListStyle;
  /** 1 crops the picture, others show all of it. */
  fill?: number;
  /** "3-2": the picture of a large card is lower than it is wide. */
  goodsCoverProportion?: string;
  /** 2: with a border. 3: on the colour `bg`. */
  goodsStyle?: number;
  /** 2: the words are centred, and there is no button. */
  textStyle?: number;
  showGoodsName?: Switch;
  showGoodsPrice?: Switch;
  isUnderLinePrice?: Switch;
  showProgressBar?: Switch;
  /** A picture in the corner. */
  showGoodsTag?: Switch;
  goodsTagPicUrl?: string;
  showBuyBtn?: Switch;
  /** "cart" and "add" are icons, others have words. */
  buyBtn?: string;
  buyBtnText?: string;
  /** 1 filled, 2 outlined; 3 and 4 the same with round ends. */
  buyBtnStyle?: number;
  buttonColor?: string;
  buyBtnTextColor?: string;
  c_border_top?: number | string;
  c_border_bottom?: number | string;
  goodsEndColor?: string;
  goodsBorderColor?: string;
  bg?: string;
}

export const borderOf = ({ goodsStyle, goodsBorderColor }: GoodsLook) =>
  goodsBorderColor || (goodsStyle === 2 ? 'var(--line)' : '');

/** Rows share one card, unless each has corners or a border. */
export const standsApart = (look: GoodsLook) => look.c_border_top !== undefined || borderOf(look) !== '';

/** A list's own words in place of those that the record gives; an empty text takes them away. */
export interface OwnWords {
  tag?: string;
  extra?: string;
  button?: string;
}

const shows = (wish: Switch | undefined, otherwise = true) =>
  wish === undefined ? otherwise : isOn(Number(wish));

const hasMemberPrice = (goods: Pick<MallGoods, 'is_level' | 'level_price' | 'is_negotiable'>) =>
  goods.is_level === 1 && parseFloat(goods.level_price ?? '') >= 0 && goods.is_negotiable !== 1;

/** "已售 42箱"; empty where nobody has bought any, or nobody says so. */
export const soldText = ({ sales = 0, unit = '' }: { sales?: number; unit?: string }) =>
  sales > 0 ? `已售 ${sales}${unit}` : '';

/** Everything that stands on the card of some goods; what isn't there is empty. */
export function cardOf(
  goods: MallGoods,
  style: ListStyle,
  setting: MallSetting,
  look: GoodsLook = {},
  own: OwnWords = {},
) {
  const small = style === 0;
  const isGone = goods.goods_stock === 0 || goods.goods_num === 0;
  const priced = shows(look.showGoodsPrice);
  const member = priced && hasMemberPrice(goods);
  const bar = Boolean(saleEntry(goods.sign)?.showsSold) && shows(look.showProgressBar, small);
  const sale = small || own.extra !== undefined ? '' : saleLine(goods);
  const isOld = Number(goods.original_price) > Number(goods.price) && goods.is_negotiable !== 1 && !member;
  const old = priced && isOld && shows(look.isUnderLinePrice, isOn(setting.is_list_underline_price));

  /** One text in grey: what the list says, or how many were sold where nothing better is known. */
  function said() {
    if (own.extra !== undefined) return own.extra;
    if (!mayBuy(goods)) return NO_RIGHT;
    if (small) return '';
    const isShown = isOn(setting.is_show_sales_num) && !bar && !member && !sale;
    return isShown ? soldText(goods) : '';
  }

  /** "cart" and "add" are icons. Goods of a sale are bought on its own page, so only words lead there. */
  function button() {
    const isFor = !isGone && goods.is_negotiable !== 1 && !small && look.textStyle !== 2;
    if (!isFor || !shows(look.showBuyBtn, style !== 3)) return '';
    if (own.button !== undefined) return own.button;
    const { buyBtn = 'cart', buyBtnText = '' } = look;
    const isPlain = isUsual(goods.sign) && !goods.cover_pic_list?.length;
    if (buyBtn === 'cart' || buyBtn === 'add') return isPlain ? buyBtn : '';
    return style === 3 ? '' : buyBtnText;
  }

  const texts = { sale, said: said(), old: old ? yuanText(goods.original_price) : '' };
  const vip = priced && !small && Boolean(goods.vip_card_appoint?.discount);
  return {
    ...texts,
    member,
    vip,
    bar,
    button: button(),
    hasMarks: Boolean(member || vip || texts.sale || texts.said || (texts.old && !small && style !== -1)),
    tag: own.tag ?? (goods.tag || saleTag(goods.sign)),
    name: shows(look.showGoodsName) ? nameOf(goods) : '',
    price: priced ? priceContent(goods, setting.negotiable_text) : '',
    isSoldOut: isGone && isOn(setting.is_show_stock),
    corner: shows(look.showGoodsTag, false) ? (look.goodsTagPicUrl ?? '') : '',
  };
}

type Way = [route: string, values: Record<string, string | number>];

/** The page of some goods. Its address may know less than it takes: each page reads the name that it has for them. */
export function goodsPage(goods: Pick<MallGoods, 'id' | 'sign' | 'mch_id' | 'page_url'>): Way {
  const { id, sign, mch_id, page_url } = goods;
  const [route, query] = (page_url || 'pages/goods/goods').split('?') as [string, string?];
  const values = { id, goods_id: id, ...(sign && { sign }), ...(Number(mch_id) && { mch_id }) };
  return [route, { ...values, ...Object.fromEntries(new URLSearchParams(query)) }];
}

/** Where a tap on goods leads: to their video first, where they have one and the mall wants that. */
export function pageOf(goods: MallGoods, videosFirst: boolean): Way {
  const { id, sign = '', video_url } = goods;
  const { video } = saleEntry(sign) ?? {};
  if (!video_url || !videosFirst || video === false) return goodsPage(goods);
  return ['pages/goods/video', { goods_id: id, sign, ...video?.(goods) }];
}
