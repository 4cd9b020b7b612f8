import { isOn, type MallSetting } from '../pages/config';
import { mayBuy, NOT_ALLOWED_TO_BUY, type MallGoods } from './goods';
import { nameOf } from './goodsName';
import { priceContent, yuanText } from './price';
import { isUsual, saleLine, saleEntry, saleTag } from '../sale';

/** Templates store a setting as a boolean, a number or a text. */
type Switch = boolean | number | string;

/** -1: rows, 0: a strip that scrolls sideways, 1: one large card per line, 2 and 3: columns. */
export type ListStyle = -1 | 0 | 1 | 2 | 3;

/** The look of goods in an operator's template. Missing fields follow the mall's settings and the app's design. */
export interface GoodsLook {
  listStyle?: ListStyle;
  /** 1: the picture is cropped, any other: it is shown whole. */
  fill?: number;
  /** The proportions of a large card's picture, such as "3-2". */
  goodsCoverProportion?: string;
  /** 2: with a border, 3: on a background in the colour `bg`. */
  goodsStyle?: number;
  /** 2: texts are centred, and there is no button. */
  textStyle?: number;
  showGoodsName?: Switch;
  showGoodsPrice?: Switch;
  isUnderLinePrice?: Switch;
  showProgressBar?: Switch;
  /** Shows the picture `goodsTagPicUrl` in a corner. */
  showGoodsTag?: Switch;
  goodsTagPicUrl?: string;
  showBuyBtn?: Switch;
  /** "cart" and "add" are icons, any other shows `buyBtnText`. */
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

/** Whether each row is a card of its own, as it has round corners or a border; else all rows share one card. */
export const isSeparateCard = (look: GoodsLook) => look.c_border_top !== undefined || borderOf(look) !== '';

/** Texts of a list that replace those of the goods; an empty text removes them. */
export interface CardTexts {
  tag?: string;
  extra?: string;
  button?: string;
}

/** Whether a part of the card is shown; `byDefault` decides if the template doesn't set it. */
const isShown = (value: Switch | undefined, byDefault = true) =>
  value === undefined ? byDefault : isOn(Number(value));

const hasMemberPrice = (goods: Pick<MallGoods, 'is_level' | 'level_price' | 'is_negotiable'>) =>
  goods.is_level === 1 && parseFloat(goods.level_price ?? '') >= 0 && goods.is_negotiable !== 1;

/** "已售 42箱"; empty if none were sold, or the number isn't known. */
export const soldText = ({ sales = 0, unit = '' }: { sales?: number; unit?: string }) =>
  sales > 0 ? `已售 ${sales}${unit}` : '';

/**
 * The content of a goods card; parts that aren't shown are empty or `false`. `own` has the texts of the list that
 * replace the usual ones.
 */
export function cardOf(
  goods: MallGoods,
  style: ListStyle,
  setting: MallSetting,
  look: GoodsLook = {},
  own: CardTexts = {},
) {
  // In a strip there is only room for picture, name and price.
  const isSmall = style === 0;
  const isSoldOut = goods.goods_stock === 0 || goods.goods_num === 0;
  const showsPrice = isShown(look.showGoodsPrice);
  const member = showsPrice && hasMemberPrice(goods);
  const bar = Boolean(saleEntry(goods.sign)?.showsSold) && isShown(look.showProgressBar, isSmall);
  const sale = isSmall || own.extra !== undefined ? '' : saleLine(goods);
  const isReduced =
    Number(goods.original_price) > Number(goods.price) && goods.is_negotiable !== 1 && !member;
  const showsOldPrice =
    showsPrice && isReduced && isShown(look.isUnderLinePrice, isOn(setting.is_list_underline_price));

  /** A single grey text: the list's own, or the number of sales if the card shows nothing more important. */
  function greyText() {
    if (own.extra !== undefined) return own.extra;
    if (!mayBuy(goods)) return NOT_ALLOWED_TO_BUY;
    if (isSmall) return '';
    const showsSales = isOn(setting.is_show_sales_num) && !bar && !member && !sale;
    return showsSales ? soldText(goods) : '';
  }

  /** The button: "cart" and "add" are icons. Goods of a sale are bought on their own page, so they have no icon. */
  function button() {
    const canBuy = !isSoldOut && goods.is_negotiable !== 1 && !isSmall && look.textStyle !== 2;
    if (!canBuy || !isShown(look.showBuyBtn, style !== 3)) return '';
    if (own.button !== undefined) return own.button;
    const { buyBtn = 'cart', buyBtnText = '' } = look;
    const isPlain = isUsual(goods.sign) && !goods.cover_pic_list?.length;
    if (buyBtn === 'cart' || buyBtn === 'add') return isPlain ? buyBtn : '';
    return style === 3 ? '' : buyBtnText;
  }

  const texts = { sale, said: greyText(), old: showsOldPrice ? yuanText(goods.original_price) : '' };
  const vip = showsPrice && !isSmall && Boolean(goods.vip_card_appoint?.discount);
  return {
    ...texts,
    member,
    vip,
    bar,
    button: button(),
    hasMarks: Boolean(member || vip || texts.sale || texts.said || (texts.old && !isSmall && style !== -1)),
    tag: own.tag ?? (goods.tag || saleTag(goods.sign)),
    name: isShown(look.showGoodsName) ? nameOf(goods) : '',
    price: showsPrice ? priceContent(goods, setting.negotiable_text) : '',
    isSoldOut: isSoldOut && isOn(setting.is_show_stock),
    corner: isShown(look.showGoodsTag, false) ? (look.goodsTagPicUrl ?? '') : '',
  };
}

type Way = [route: string, values: Record<string, string | number>];

/** The page of some goods. Pages call the goods' id `id` or `goods_id`, so both are passed. */
export function goodsPage(goods: Pick<MallGoods, 'id' | 'sign' | 'mch_id' | 'page_url'>): Way {
  const { id, sign, mch_id, page_url } = goods;
  const [route, query] = (page_url || 'pages/goods/goods').split('?') as [string, string?];
  const values = { id, goods_id: id, ...(sign && { sign }), ...(Number(mch_id) && { mch_id }) };
  return [route, { ...values, ...Object.fromEntries(new URLSearchParams(query)) }];
}

/** The page that a tap on goods opens: their video if the mall prefers that and there is one, else their own page. */
export function pageOnTap(goods: MallGoods, videosFirst: boolean): Way {
  const { id, sign = '', video_url } = goods;
  const { video } = saleEntry(sign) ?? {};
  if (!video_url || !videosFirst || video === false) return goodsPage(goods);
  return ['pages/goods/video', { goods_id: id, sign, ...video?.(goods) }];
}
