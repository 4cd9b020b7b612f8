import { onScopeDispose, reactive, watch } from 'vue';
import { onPageShow } from '@/core/ownPage';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { moneyText } from '@/resources/base/format';
import type { CartLine } from '@/resources/mall/orders/cart';
import { whyNotYet } from '@/resources/mall/orders/cartLines';
import {
  leastOf,
  mostOf,
  priceOf,
  whyNot,
  type GoodsAttr,
  type GoodsToPick,
} from '@/resources/mall/goods/goods';
import type { GiftMethod } from '@/resources/mall/plugins/gift';

/** Some pieces of one kind, as they were put in. */
export interface BoxLine {
  name: string;
  price: string;
  attr: Pick<GoodsAttr, 'id' | 'goods_id' | 'attr_list' | 'stock'>;
  pic_url: string;
  number: number;
}

const LINES = 'GIFT_CART';
const WRAPPING = 'GIFT_WRAPPING';

const linesInBox = (): BoxLine[] => getStorageSync(LINES) || [];
/** How the gift is to be opened, and what its giver says. */
const wrapping = () => ({
  /** None as long as nobody has chosen. */
  type: undefined as GiftMethod | undefined,
  open_type: 0 as 0 | 1,
  open_num: 0,
  open_time: '',
  bless_word: '',
  bless_music: '',
  /** The pieces of each kind that the checkout page has got. */
  ordered: {} as Record<number, number>,
  ...(getStorageSync(WRAPPING) as object),
});

/** Nothing is stored that was only read: after a login that has run out, the person's own box comes back. */
const keep = (key: string, now: unknown, stored: unknown) =>
  JSON.stringify(now) === JSON.stringify(stored) || setStorageSync(key, now);

/** The gift that somebody packs. It stays on the phone until it is paid, for weeks if need be. */
export function useBox() {
  const box = reactive({ lines: linesInBox(), ...wrapping() });
  const read = () => Object.assign(box, { lines: linesInBox(), ...wrapping() });
  onPageShow(read);
  // Another window has the same box.
  addEventListener('storage', read);
  onScopeDispose(() => removeEventListener('storage', read));
  watch(box, ({ lines, ...rest }) => {
    keep(LINES, lines, linesInBox());
    keep(WRAPPING, rest, wrapping());
  });
  return box;
}
export type Box = ReturnType<typeof useBox>;

/** A gift is paid, perhaps long after it was ordered. What has been put in since then stays. */
export function emptyBox() {
  const { ordered, ...others } = wrapping();
  if (!Object.keys(ordered).length) return;
  const lines = linesInBox()
    .map((line) => ({ ...line, number: line.number - (ordered[line.attr.id] ?? 0) }))
    .filter(({ number }) => number > 0);
  setStorageSync(LINES, lines);
  if (lines.length) setStorageSync(WRAPPING, others);
  else removeStorageSync(WRAPPING);
}

/** Puts some pieces in, as far as there are any; those that lie there already count. */
export function putIntoBox(goods: GoodsToPick, kind: GoodsAttr, pieces: number) {
  const { id, goods_id, attr_list, stock } = kind;
  const lines = linesInBox();
  const known = lines.find(({ attr }) => attr.id === id);
  const line = known ?? { number: 0 };
  const option = goods.attr_groups[0]?.attr_list.find((one) =>
    attr_list.some(({ attr_id }) => attr_id === one.attr_id),
  );
  Object.assign(line, {
    name: goods.name,
    price: priceOf(goods, kind),
    attr: { id, goods_id, attr_list, stock },
    pic_url: option?.pic_url || goods.cover_pic,
    number: Math.min(line.number + pieces, mostOf(goods, stock)),
  });
  setStorageSync(LINES, known ? lines : [...lines, line]);
}

/** A line as it stands today, like one of the cart. */
export interface TodaysLine extends CartLine {
  /** What a piece cost when it was put in. */
  was: string;
  stock: number;
}

/** Without the goods it is as it was put in; where they are gone, the reason stands for them. */
export function today(line: BoxLine, goods?: GoodsToPick | string): TodaysLine {
  const { attr, price, number, name, pic_url } = line;
  const kept = {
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
  if (!goods) return kept;
  const kind = typeof goods === 'string' ? undefined : goods.attr.find(({ id }) => id === attr.id);
  if (typeof goods === 'string' || !kind)
    return { ...kept, invalid: typeof goods === 'string' ? goods : '该规格已下架' };
  const least = leastOf(goods);
  return {
    ...kept,
    min_number: least,
    unit: goods.unit ?? kept.unit,
    price: priceOf(goods, kind),
    stock: mostOf(goods, kind.stock),
    invalid: kind.stock ? (whyNot(goods, kind, least) ?? '') : '已售罄',
  };
}

/** What keeps a line from being packed, or that it costs more than when it was put in. */
export const noteOf = (line: TodaysLine, all: TodaysLine[]) =>
  whyNotYet(line, all) ||
  (Number(line.price) > Number(line.was) ? `已涨价，放入时¥${moneyText(line.was)}` : '');
