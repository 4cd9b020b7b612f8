import * as v from 'valibot';
import { sharedCard } from '../people/card';
import { sharedCoupon } from '../people/coupon';
import { goodsOf, goodsToPick, type PageText, type SaleContext } from '../goods/goods';
import { summaryOf } from '../people/foot';
import { shopOf } from '../goods/shops';
import { posterOf } from './keep';
import { codeFor } from '../scene';
import type { AccountRow } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { id, maybe, oneOf, text, whole } from '../../base/shapes';
import { summaryPoster } from '@/resources/mall/people/foot';
import { thresholdText, worthText } from '@/resources/mall/people/coupon';
import {
  cardPoster,
  cardShare,
  couponPoster,
  couponShare,
  posterCallsOf,
  type CodeMeaning,
  type Poster,
  type PosterChoice,
  type PosterInfo,
} from '@/resources/mall/posters/poster';
import { posterDrawing } from '@/resources/mall/posters/posterDrawing';
import { chosenPriceText, priceContent, yuanText } from '@/resources/mall/goods/price';
import { saleEntry } from '@/resources/mall/sale';

/** The colours that users can choose for a poster. */
export const posterColours = [
  '#E8C69C',
  '#FFB8AE',
  '#FFD98A',
  '#B5E0BE',
  '#ABCDF5',
  '#CBBEF2',
  '#C9302C',
  '#0E7A43',
  '#2459DB',
];

/**
 * The user who shares something, with their picture. A picture on another server, or in another format, can't be drawn
 * onto a poster and is replaced.
 */
export const sharerOf = ({ name, headerimg }: Pick<AccountRow, 'name' | 'headerimg'>) => ({
  nickname: name,
  avatar: /^\/.*\.(png|jpg|gif)$/.test(headerimg ?? '') ? headerimg! : '/images/avatars/none.png',
});

/**
 * The address of the QR code on a poster. The code has the id of the user who shares the poster: if a new user scans
 * it, the sharer has brought them, as with a shared link. `root` is this server's address, as the app knows it.
 */
export const sharerCode = (user: Pick<AccountRow, 'id'>, root: string, { path, data }: CodeMeaning) =>
  codeFor(root, { path, data: { ...data, user_id: user.id } });

/**
 * The content of a poster for some goods in a sale (`sign`). It has the usual prices, not the user's own, as anybody
 * may see the poster.
 */
function posterInfo(
  id: number,
  root: string,
  user: AccountRow,
  sign: string,
  { says, within = { sign }, opens }: PosterChanges = {},
): PosterInfo {
  const record = goodsOf(id);
  const goods = goodsToPick(record, undefined, within);
  const { pic_url } = JSON.parse(record.page) as PageText;
  const [path, query] = goods.page_url.slice(1).split('?') as [string, string];
  const page = opens ?? { path, data: { ...Object.fromEntries(new URLSearchParams(query)), id } };
  const optionPictures = goods.attr_groups.flatMap(({ attr_list }) =>
    attr_list.map((option) => option.pic_url),
  );
  const isCheaper = !goods.is_negotiable && Number(goods.original_price) > Number(goods.price_max);
  return {
    ...sharerOf(user),
    goods_name: goods.name,
    pics: [...new Set([...pic_url.map((one) => one.pic_url), ...optionPictures])]
      .filter(Boolean)
      .slice(0, MAX_PICTURES),
    // Negotiable goods have a text in place of the price, and some sales have a currency of their own, such as points.
    // All other goods have a price range.
    price: goods.is_negotiable || saleEntry(sign)?.price ? priceContent(goods) : chosenPriceText(goods),
    original_price: isCheaper ? yuanText(goods.original_price) : '',
    ...(says && { says }),
    qrcode_url: sharerCode(user, root, page),
    // Further short texts on the poster: there are none.
    extra_mark: [],
  };
}

/** The most pictures that a poster can have. */
const MAX_PICTURES = 5;

/** What a sale changes about the posters of its goods. */
interface PosterChanges {
  /** Replaces "推荐给你". */
  says?: string;
  /** The sale in which the goods are shown, if its name alone isn't enough, such as for one of several group buys. */
  within?: SaleContext;
  /** The page that the QR code opens, if it isn't that of the goods. */
  opens?: CodeMeaning;
}

/** The look of posters that the user hasn't designed: the first style, one picture, and a gradient behind it. */
const usualLook: PosterChoice = { color: posterColours[0]!, style: 1, typesetting: 1, type: 2 };

/** The content of a poster for something other than goods, without its user and QR code. */
type SharedContent = Pick<PosterInfo, 'says' | 'goods_name' | 'pics' | 'price' | 'note'> &
  Partial<Pick<PosterInfo, 'extra_mark'>>;

/**
 * Draws the poster of something other than goods, and answers its address. `typesetting` is the number of its pictures;
 * its QR code opens `page`.
 */
export function sharedPoster(
  root: string,
  user: AccountRow,
  shared: SharedContent,
  page: CodeMeaning,
  typesetting = usualLook.typesetting,
) {
  const info = { ...sharerOf(user), original_price: '', extra_mark: [], ...shared };
  return posterOf(
    root,
    posterDrawing({ ...info, qrcode_url: sharerCode(user, root, page) }, { ...usualLook, typesetting }),
  );
}

// The app shows the poster of the first call, and saves that of the second. Both are the same.
for (const call of [couponPoster, couponShare])
  answer(call, v.object({ coupon_id: id() }), ({ asked: { coupon_id }, user, root }) => {
    const coupon = sharedCoupon(coupon_id);
    const shared = {
      says: '送你一张优惠券',
      goods_name: coupon.name,
      pics: ['/images/mall/coupon/poster.png'],
      price: worthText(coupon),
      note: thresholdText(coupon),
    };
    return sharedPoster(root, user, shared, { path: 'pages/coupon/give/give', data: { coupon_id } });
  });

// As for coupons: one call to show the poster, one to save it.
for (const call of [cardPoster, cardShare])
  answer(call, v.object({ cardId: id() }), ({ asked: { cardId }, user, root }) => {
    const { name, pic_url, surplus_number, end_time } = sharedCard(cardId, user);
    const shared = {
      says: '送你一张卡券',
      goods_name: name,
      pics: [pic_url],
      price: `${surplus_number}次`,
      note: `${end_time.slice(0, 10)} 前有效`,
    };
    return sharedPoster(root, user, shared, { path: 'pages/card/give/give', data: { card_id: cardId } });
  });

/** The fields by which users design a poster; `PosterChoice` explains their values. */
const designFields = {
  color: oneOf(posterColours, '请选择海报颜色'),
  style: whole('请选择海报样式', 1, 4),
  typesetting: whole('请选择海报排版', 1, MAX_PICTURES),
  type: whole('请选择背景类型', 1, 2),
};

// The poster about the user's purchases. Anybody may see the poster, so it doesn't tell how much the user has spent.
answer(summaryPoster, ({ user, root }) => {
  const { day, pay_num, percentage } = summaryOf(user);
  const bought = pay_num ? `，带回家${pay_num}件好物` : '';
  // `percentage` is a share from 0 to 1.
  const percent = Math.round(100 * percentage);
  const shared = {
    says: '的购物故事', // after the user's name
    goods_name: `在${shopOf(0).name}的第${day}天${bought}`,
    pics: ['/images/mall/foot/poster.png'],
    price: percent ? `超过${percent}%的客户` : '一起逛逛',
  };
  return sharedPoster(root, user, shared, { path: 'pages/mall-index/mall-index', data: {} });
});

const goods_id = id();

/** The call for posters of ordinary goods. Sales without a call of their own use it, too, with their `sign`. */
const ordinaryCall = posterCallsOf().usual;
/** For `ordinaryCall`: the functions that draw the posters of each sale, by its name; '' is for ordinary goods. */
const posterDrawers = new Map<
  string,
  (asked: { goods_id: number }, root: string, user: AccountRow) => Promise<Poster>
>();
/** Fields that the app adds for the neighbours' group buy: the ids of the activity and of the captain. */
const groupFields = { activity_id: maybe(id()), middleman_id: maybe(id()) };
answer(ordinaryCall, v.object({ goods_id, sign: maybe(text()), ...groupFields }), ({ asked, user, root }) =>
  (posterDrawers.get(asked.sign) ?? posterDrawers.get('')!)(asked, root, user),
);

/** The functions that answer the content of each sale's posters, by its name; '' is for ordinary goods. */
const infoGetters = new Map<
  string,
  (asked: { goods_id: number }, root: string, user: AccountRow) => PosterInfo
>();

interface PosterCalls {
  /** The names of the fields with further ids that the sale's calls have, such as that of a group. */
  keys?: string[];
  /** Answers what these ids change about the poster. It isn't called if the first id is missing. */
  find?(goods: number, ...ids: number[]): PosterChanges;
  /** The name of the sale whose prices the poster shows, if it isn't the `name` of the calls. */
  sign?: string;
}

/**
 * Answers the calls for posters of a sale's goods: `config` for the options and the content, `usual` for a poster that
 * the user hasn't designed, `designed` for one that they have.
 */
export function drawPosters(name: string, { keys = [], find, sign = name }: PosterCalls = {}) {
  const { config, usual, designed } = posterCallsOf(name);
  const fields = { goods_id, sign: maybe(text()), ...Object.fromEntries(keys.map((key) => [key, id()])) };
  const ownInfo = (asked: { goods_id: number }, root: string, user: AccountRow) => {
    const furtherIds = keys.map((key) => (asked as Record<string, number>)[key]!);
    return posterInfo(
      asked.goods_id,
      root,
      user,
      sign,
      furtherIds[0] ? find?.(asked.goods_id, ...furtherIds) : undefined,
    );
  };
  infoGetters.set(name, ownInfo);
  // The calls for ordinary goods (`name` is empty) can ask for the goods of a sale, too.
  const infoFor = (asked: { goods_id: number; sign?: string }, root: string, user: AccountRow) => {
    const infoOfAskedSale = name ? undefined : infoGetters.get(asked.sign ?? '');
    return (infoOfAskedSale ?? ownInfo)(asked, root, user);
  };
  answer(config, v.object(fields), ({ asked, user, root }) => {
    const info = infoFor(asked, root, user);
    const config = {
      color: posterColours,
      // The numbers of pictures that the poster can have.
      image_style: info.pics.map((_, index) => String(index + 1)),
      poster_style: ['1', '2', '3', '4'],
    };
    return { config, info };
  });
  const draw = (asked: { goods_id: number }, root: string, user: AccountRow) =>
    posterOf(root, posterDrawing(infoFor(asked, root, user), usualLook));
  // Ordinary goods, and sales without an own call for this, use `ordinaryCall`, which is answered above.
  if (usual.path === ordinaryCall.path) posterDrawers.set(name, draw);
  else answer(usual, v.object(fields), ({ asked, user, root }) => draw(asked, root, user));
  answer(designed, v.object({ ...fields, ...designFields }), ({ asked, user, root }) => {
    const { color, style, typesetting, type } = asked;
    const info = infoFor(asked, root, user);
    if (typesetting > info.pics.length) throw new Refusal(`该商品只有${info.pics.length}张图片`);
    return posterOf(root, posterDrawing(info, { color, style, typesetting, type }));
  });
}
// Ordinary goods.
drawPosters('');
