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

/** A line of the gift box: `number` pieces of one kind, with name and price as they were when the user added them. */
export interface BoxLine {
  name: string;
  price: string;
  attr: Pick<GoodsAttr, 'id' | 'goods_id' | 'attr_list' | 'stock'>;
  pic_url: string;
  number: number;
}

/** The storage keys of the goods in the box, and of the choices for the gift. */
const LINES = 'GIFT_CART';
const CHOICES = 'GIFT_WRAPPING';

const linesInBox = (): BoxLine[] => getStorageSync(LINES) || [];
/** The choices for the gift: the way in which it is opened, and the giver's greeting. */
const storedChoices = () => ({
  /** Whether the first users get the gift, or it is drawn. Undefined until the user has chosen. */
  type: undefined as GiftMethod | undefined,
  /** 0: one user gets everything, 1: each user gets one piece. */
  open_type: 0 as 0 | 1,
  /** A draw waits for this number of users, or until this time. */
  open_num: 0,
  open_time: '',
  /** The greeting, and the URL of a recorded one. */
  bless_word: '',
  bless_music: '',
  /** The pieces that were handed to the checkout page, by the id of their kind. */
  ordered: {} as Record<number, number>,
  ...(getStorageSync(CHOICES) as object),
});

/**
 * Stores only changes. When a login expires, the user's data are set aside, and a page that is still open reads an
 * empty box. If that were stored, the next login wouldn't restore the user's box.
 */
const storeIfChanged = (key: string, now: unknown, stored: unknown) =>
  JSON.stringify(now) === JSON.stringify(stored) || setStorageSync(key, now);

/** The gift box that the user fills. It is stored on the phone until the gift is paid, if need be for weeks. */
export function useBox() {
  const box = reactive({ lines: linesInBox(), ...storedChoices() });
  const reload = () => Object.assign(box, { lines: linesInBox(), ...storedChoices() });
  onPageShow(reload);
  // The user may change the box in another window.
  addEventListener('storage', reload);
  onScopeDispose(() => removeEventListener('storage', reload));
  watch(box, ({ lines, ...choices }) => {
    storeIfChanged(LINES, lines, linesInBox());
    storeIfChanged(CHOICES, choices, storedChoices());
  });
  return box;
}
export type Box = ReturnType<typeof useBox>;

/**
 * Removes the ordered pieces once the gift is paid, which may be long after the order. Pieces added since then stay.
 */
export function removeOrdered() {
  const { ordered, ...otherChoices } = storedChoices();
  if (!Object.keys(ordered).length) return;
  const lines = linesInBox()
    .map((line) => ({ ...line, number: line.number - (ordered[line.attr.id] ?? 0) }))
    .filter(({ number }) => number > 0);
  setStorageSync(LINES, lines);
  if (lines.length) setStorageSync(CHOICES, otherChoices);
  else removeStorageSync(CHOICES);
}

/** Adds pieces to the box, up to the number that the user can buy, counting those already in the box. */
export function putIntoBox(goods: GoodsToPick, kind: GoodsAttr, pieces: number) {
  const { id, goods_id, attr_list, stock } = kind;
  const lines = linesInBox();
  const existingLine = lines.find(({ attr }) => attr.id === id);
  const line = existingLine ?? { number: 0 };
  // The options of the first property, such as the colours, may have pictures of their own.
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

/** A line of the box with today's price and stock, in the form of a line of the cart. */
export interface CurrentLine extends CartLine {
  /** The price of a piece when it was added. */
  was: string;
  /** The number of pieces that this user can buy: the stock, or less if there is a limit for each user. */
  stock: number;
}

/**
 * A line of the box, updated by the current record of its goods. Without `goods` it stays as it was added. If the mall
 * no longer sells the goods, `goods` is its message.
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
    // The reason why the line can't be ordered; empty if it can.
    invalid: '',
  };
  if (!goods) return asAdded;
  if (typeof goods === 'string') return { ...asAdded, invalid: goods };
  const kind = goods.attr.find(({ id }) => id === attr.id);
  if (!kind) return { ...asAdded, invalid: '该规格已下架' };
  // `invalid` tells whether the user can buy the goods at all, in the minimum quantity. `noteOf` checks the quantity in
  // the box.
  const minNumber = minQuantity(goods);
  return {
    ...asAdded,
    min_number: minNumber,
    unit: goods.unit ?? asAdded.unit,
    price: priceOf(goods, kind),
    stock: maxQuantity(goods, kind.stock),
    invalid: kind.stock ? (whyCannotBuy(goods, kind, minNumber) ?? '') : '已售罄',
  };
}

/**
 * The note below a line of the box: why it can't be ordered now, or that its price has risen since it was added.
 * `allLines` is the whole box, as the minimum quantity counts for all kinds of the same goods together.
 */
export const noteOf = (line: CurrentLine, allLines: CurrentLine[]) =>
  whyCannotOrder(line, allLines) ||
  (Number(line.price) > Number(line.was) ? `已涨价，放入时¥${moneyText(line.was)}` : '');
