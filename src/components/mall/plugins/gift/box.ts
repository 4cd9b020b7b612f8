import { onScopeDispose, reactive, watch } from 'vue';
import { onPageShow } from '@/core/ownPage';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { moneyText } from '@/resources/base/format';
import type { CartLine } from '@/resources/mall/orders/cart';
import { whyCannotOrder } from '@/resources/mall/orders/cartLines';
import {
  minQuantity,
  maxQuantity,
  priceOf,
  whyCannotBuy,
  type GoodsAttr,
  type GoodsToPick,
} from '@/resources/mall/goods/goods';
import type { GiftMethod } from '@/resources/mall/plugins/gift';

/** A line of the gift box: pieces of one kind, with name and price as they were when the user added them. */
export interface BoxLine {
  name: string;
  price: string;
  attr: Pick<GoodsAttr, 'id' | 'goods_id' | 'attr_list' | 'stock'>;
  pic_url: string;
  number: number;
}

/** The storage keys of the goods in the box, and of the choices for the gift. */
const LINES = 'GIFT_CART';
const WRAPPING = 'GIFT_WRAPPING';

const linesInBox = (): BoxLine[] => getStorageSync(LINES) || [];
/** The choices for the gift: the way in which it is opened, and the giver's message. */
const wrapping = () => ({
  /** Undefined until the user has chosen. */
  type: undefined as GiftMethod | undefined,
  /** 0: one user gets everything, 1: each user gets one piece. */
  open_type: 0 as 0 | 1,
  open_num: 0,
  open_time: '',
  bless_word: '',
  bless_music: '',
  /** The pieces that were handed to the checkout page, by the id of their kind. */
  ordered: {} as Record<number, number>,
  ...(getStorageSync(WRAPPING) as object),
});

/**
 * Stores only changes. Otherwise a page that is still open after the login has expired would overwrite the user's box.
 */
const storeIfChanged = (key: string, now: unknown, stored: unknown) =>
  JSON.stringify(now) === JSON.stringify(stored) || setStorageSync(key, now);

/** The gift box that the user fills. It is stored on the phone until the gift is paid, if need be for weeks. */
export function useBox() {
  const box = reactive({ lines: linesInBox(), ...wrapping() });
  const reload = () => Object.assign(box, { lines: linesInBox(), ...wrapping() });
  onPageShow(reload);
  // Another window has the same box.
  addEventListener('storage', reload);
  onScopeDispose(() => removeEventListener('storage', reload));
  watch(box, ({ lines, ...rest }) => {
    storeIfChanged(LINES, lines, linesInBox());
    storeIfChanged(WRAPPING, rest, wrapping());
  });
  return box;
}
export type Box = ReturnType<typeof useBox>;

/**
 * Removes the ordered pieces once the gift is paid, which may be long after the order. Pieces added since then stay.
 */
export function removeOrdered() {
  const { ordered, ...others } = wrapping();
  if (!Object.keys(ordered).length) return;
  const lines = linesInBox()
    .map((line) => ({ ...line, number: line.number - (ordered[line.attr.id] ?? 0) }))
    .filter(({ number }) => number > 0);
  setStorageSync(LINES, lines);
  if (lines.length) setStorageSync(WRAPPING, others);
  else removeStorageSync(WRAPPING);
}

/** Adds pieces to the box, up to the number that the user can buy, counting those already in the box. */
export function putIntoBox(goods: GoodsToPick, kind: GoodsAttr, pieces: number) {
  const { id, goods_id, attr_list, stock } = kind;
  const lines = linesInBox();
  const existingLine = lines.find(({ attr }) => attr.id === id);
  const line = existingLine ?? { number: 0 };
  const option = goods.attr_groups[0]?.attr_list.find((one) =>
    attr_list.some(({ attr_id }) => attr_id === one.attr_id),
  );
  Object.assign(line, {
    name: goods.name,
    price: priceOf(goods, kind),
    attr: { id, goods_id, attr_list, stock },
    pic_url: option?.pic_url || goods.cover_pic,
    number: Math.min(line.number + pieces, maxQuantity(goods, stock)),
  });
  setStorageSync(LINES, existingLine ? lines : [...lines, line]);
}

/** A line of the box with the price and state of today, in the form of a line of the cart. */
export interface CurrentLine extends CartLine {
  /** The price of a piece when it was added. */
  was: string;
  stock: number;
}

/**
 * A line of the box, updated by the current record of its goods. Without `goods` it stays as it was added. If the goods
 * can't be loaded any more, `goods` is the reason.
 */
export function withTodaysPrice(line: BoxLine, goods?: GoodsToPick | string): CurrentLine {
  const { attr, price, number, name, pic_url } = line;
  const asAdded = {
    id: attr.id,
    goods_id: attr.goods_id,
    goods_attr_id: attr.id,
    attr_list: attr.attr_list,
    name,
    price,
    was: price,
    cover_pic: pic_url,
    num: number,
    stock: attr.stock,
    min_number: 1,
    page_url: `/plugins/gift/goods/goods?id=${attr.goods_id}`,
    unit: '件',
    send_types: [],
    sign: '',
    invalid: '',
  };
  if (!goods) return asAdded;
  const kind = typeof goods === 'string' ? undefined : goods.attr.find(({ id }) => id === attr.id);
  if (typeof goods === 'string' || !kind)
    return { ...asAdded, invalid: typeof goods === 'string' ? goods : '该规格已下架' };
  const least = minQuantity(goods);
  return {
    ...asAdded,
    min_number: least,
    unit: goods.unit ?? asAdded.unit,
    price: priceOf(goods, kind),
    stock: maxQuantity(goods, kind.stock),
    invalid: kind.stock ? (whyCannotBuy(goods, kind, least) ?? '') : '已售罄',
  };
}

/** Why a line can't be ordered now, or that its price has risen since it was added. */
export const noteOf = (line: CurrentLine, all: CurrentLine[]) =>
  whyCannotOrder(line, all) ||
  (Number(line.price) > Number(line.was) ? `已涨价，放入时¥${moneyText(line.was)}` : '');
