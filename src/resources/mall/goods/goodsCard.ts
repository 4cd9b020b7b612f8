import { isOn, type MallSetting } from '../pages/config';
import { mayBuy, NOT_ALLOWED_TO_BUY, type MallGoods } from './goods';
import { nameOf } from './goodsName';
import { priceContent, yuanText } from './price';
import { isUsual, saleLine, saleEntry, saleTag } from '../sale';

/** Templates store a setting as a boolean, a number or a text. */
type Switch = boolean | number | string;

/** -1: rows, 0: a strip that scrolls sideways, 1: one large card per line, 2 and 3: columns. */
export type ListStyle = -1 | 0 | 1 | 2 | 3;
export const TWO_COLUMNS = 2;
/** The `buyBtnStyle` of a filled button with round ends. */
export const ROUND_BUTTON = 3;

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
  /** The parts of the card that are shown. */
  showGoodsName?: Switch;
  showGoodsPrice?: Switch;
  /** The old price, crossed out. */
  isUnderLinePrice?: Switch;
  /** A bar with the part of the goods that is sold. */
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
  /** The radius of the card's upper and lower corners. */
  c_border_top?: number | string;
  c_border_bottom?: number | string;
  /** The background of cards without `bg`. */
  goodsEndColor?: string;
  /** Gives the card a border in this colour, whatever `goodsStyle` is. */
  goodsBorderColor?: string;
  bg?: string;
}

/** The colour of the card's border; empty if it has none. */
export const borderOf = ({ goodsStyle, goodsBorderColor }: GoodsLook) =>
  goodsBorderColor || (goodsStyle === 2 ? 'var(--line)' : '');

/** Whether each row is a card of its own, as the template sets corners or a border; else all share one card. */
export const isSeparateCard = (look: GoodsLook) => look.c_border_top !== undefined || borderOf(look) !== '';

/** Texts that a list sets in place of the usual ones on each card; an empty text removes them. */
export interface CardTexts {
  /** The tag in front of the goods' name. */
  tag?: string;
  /** The grey text below the name. */
  extra?: string;
  button?: string;
}

/** Whether a part of the card is shown; `byDefault` decides if the template doesn't set it. */
const isShown = (value: Switch | undefined, byDefault = true) =>
  value === undefined ? byDefault : isOn(Number(value));

/** `is_negotiable` 1: buyers have to ask for the price. Some servers send a `level_price` of -1 if there is none. */
const hasMemberPrice = (goods: Pick<MallGoods, 'is_level' | 'level_price' | 'is_negotiable'>) =>
  goods.is_level === 1 && parseFloat(goods.level_price ?? '') >= 0 && goods.is_negotiable !== 1;

/** "已售 42箱"; empty if none were sold, or the number isn't known. */
export const soldText = ({ sales = 0, unit = '' }: { sales?: number; unit?: string }) =>
  sales > 0 ? `已售 ${sales}${unit}` : '';

/** The content of a goods card; parts that aren't shown are empty or `false`. */
export function cardOf(
  goods: MallGoods,
  style: ListStyle,
  setting: MallSetting,
  look: GoodsLook = {},
  textsOfList: CardTexts = {},
) {
  // A strip has little room: it shows no text of the sale, no number of sales and no button.
  const isSmall = style === 0;
  // Both fields are the stock: lists send the first, pages of goods the second.
  const isSoldOut = goods.goods_stock === 0 || goods.goods_num === 0;
  const showsPrice = isShown(look.showGoodsPrice);
  const showsMemberPrice = showsPrice && hasMemberPrice(goods);
  // If the template doesn't set it, only small cards have the bar.
  const showsSoldBar = Boolean(saleEntry(goods.sign)?.showsSold) && isShown(look.showProgressBar, isSmall);
  const saleText = isSmall || textsOfList.extra !== undefined ? '' : saleLine(goods);
  const isReduced =
    Number(goods.original_price) > Number(goods.price) && goods.is_negotiable !== 1 && !showsMemberPrice;
  const showsOldPrice =
    showsPrice && isReduced && isShown(look.isUnderLinePrice, isOn(setting.is_list_underline_price));

  /** A single grey text: the list's own, or the number of sales if the card shows nothing more important. */
  function greyText() {
    if (textsOfList.extra !== undefined) return textsOfList.extra;
    if (!mayBuy(goods)) return NOT_ALLOWED_TO_BUY;
    if (isSmall) return '';
    const showsSales = isOn(setting.is_show_sales_num) && !showsSoldBar && !showsMemberPrice && !saleText;
    return showsSales ? soldText(goods) : '';
  }

  /** The button: "cart" and "add" are icons. Goods of a sale are bought on their own page, so they have no icon. */
  function button() {
    const canBuy = !isSoldOut && goods.is_negotiable !== 1 && !isSmall && look.textStyle !== 2;
    const hasThreeColumns = style === 3;
    if (!canBuy || !isShown(look.showBuyBtn, !hasThreeColumns)) return '';
    if (textsOfList.button !== undefined) return textsOfList.button;
    const { buyBtn = 'cart', buyBtnText = '' } = look;
    // A bundle of several goods has a picture of each. It has no icon either.
    const isBundle = Boolean(goods.cover_pic_list?.length);
    const canHaveIcon = isUsual(goods.sign) && !isBundle;
    if (buyBtn === 'cart' || buyBtn === 'add') return canHaveIcon ? buyBtn : '';
    // Three columns have no room for a button with text.
    return hasThreeColumns ? '' : buyBtnText;
  }

  const greyLine = greyText();
  const oldPrice = showsOldPrice ? yuanText(goods.original_price) : '';
  const showsCardDiscount = showsPrice && !isSmall && Boolean(goods.vip_card_appoint?.discount);
  // Whether the old price needs the line between name and price. Rows show it beside the price, and strips only if they
  // have that line anyway.
  const isOldPriceMark = oldPrice && !isSmall && style !== -1;
  return {
    /** The sale's own text about the goods. */
    sale: saleText,
    /** The grey text. */
    said: greyLine,
    /** The old price. */
    old: oldPrice,
    /** Whether the price is one for members. */
    member: showsMemberPrice,
    /** Whether the paid member card gives a discount. */
    vip: showsCardDiscount,
    /** Whether a bar shows the part that is sold. */
    bar: showsSoldBar,
    button: button(),
    /** Whether there is anything to show between the name and the price. */
    hasMarks: Boolean(showsMemberPrice || showsCardDiscount || saleText || greyLine || isOldPriceMark),
    tag: textsOfList.tag ?? (goods.tag || saleTag(goods.sign)),
    name: isShown(look.showGoodsName) ? nameOf(goods) : '',
    price: showsPrice ? priceContent(goods, setting.negotiable_text) : '',
    /** Whether the card says that the goods are sold out: the mall can switch that off. */
    isSoldOut: isSoldOut && isOn(setting.is_show_stock),
    /** The picture in the corner. */
    corner: isShown(look.showGoodsTag, false) ? (look.goodsTagPicUrl ?? '') : '',
  };
}

/** The route of a page, and its parameters. */
type PageLink = [route: string, values: Record<string, string | number>];

/** The page of some goods. Pages call the goods' id `id` or `goods_id`, so both are passed. */
export function goodsPage(goods: Pick<MallGoods, 'id' | 'sign' | 'mch_id' | 'page_url'>): PageLink {
  const { id, sign, mch_id, page_url } = goods;
  const [route, query] = (page_url || 'pages/goods/goods').split('?') as [string, string?];
  const values = { id, goods_id: id, ...(sign && { sign }), ...(Number(mch_id) && { mch_id }) };
  return [route, { ...values, ...Object.fromEntries(new URLSearchParams(query)) }];
}

/** The page that a tap on goods opens: their video if the mall prefers that and there is one, else their own page. */
export function pageOnTap(goods: MallGoods, videosFirst: boolean): PageLink {
  const { id, sign = '', video_url } = goods;
  // `false`: the sale never opens the video first. A function: it adds parameters to the video's page.
  const { video: videoInSale } = saleEntry(sign) ?? {};
  if (!video_url || !videosFirst || videoInSale === false) return goodsPage(goods);
  return ['pages/goods/video', { goods_id: id, sign, ...videoInSale?.(goods) }];
}
