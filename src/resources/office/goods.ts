import { filledIn } from '../base/filledIn';
import { officeCall, shopCall } from './call';
import type { CatNode } from './category';
import { piecesTyped, plainKinds, withGroups, type EditedKind, type Kinds } from './kinds';
import type { GivenReward } from './reward';
import type { SendType } from '../mall/orders/checkout';
import type { DetailBlock } from '../mall/goods/description';
import type { Approval, AttrGroup } from '../mall/goods/goods';

/** Some goods in the list of the office whose they are. */
export interface OfficeGoods {
  id: number;
  name: string;
  /** In yuan, that of the cheapest kind. */
  price: string;
  goods_stock: number;
  /** In the mall's own office. */
  goodsWarehouse?: { cover_pic: string };
  /**
   * In a merchant's: `status` 1 is on the shelf, `mch_goods` says how far the mall is with letting them be there, and why
   * it doesn't.
   */
  cover_pic?: string;
  status?: 0 | 1;
  mch_goods?: { status: Approval; reason?: string };
}

/** Without a status all of them. `is_goods_audit` 1: the mall has to agree before a merchant offers some goods. */
export const officeGoods = officeCall<
  { status: string; keyword: string; page: number; size: number },
  { list: OfficeGoods[]; is_goods_audit: 0 | 1 }
>('goods', { method: 'GET' }, 'manage_goods');

/** Some goods as their form shows and changes them. Whatever else they have stays as it is. */
export interface GoodsForm extends Kinds {
  /** 0 for new ones. */
  id: number;
  /** Which of their editions this is: what has been saved meanwhile isn't overwritten. */
  edition: number;
  name: string;
  subtitle: string;
  unit: string;
  /** The first one is the cover. */
  pic_url: string[];
  /** Struck through; empty without one. */
  original_price: string;
  /** How they can be had, of the ways that their shop has; nothing to choose for what isn't sent. */
  ways: SendType[];
  all_ways: SendType[];
  /** The categories of the mall, and those of a merchant's own store. */
  cats: CatNode[];
  mch_cats: CatNode[];
  detail: DetailBlock[];
  /** What comes with the mall's own goods. */
  cards: GivenReward[];
  coupons: GivenReward[];
  /** What goes on with them, "2个拼团", as long as one of these kinds is left. */
  running?: { words: string; kinds: number[] }[];
}

/** What ends with the kinds that a form leaves out. */
export const endedBy = ({ running = [], attr }: Pick<GoodsForm, 'running' | 'attr'>) =>
  running.filter(({ kinds }) => !attr.some(({ id }) => kinds.includes(id))).map(({ words }) => words);

/** The same as it is sent. */
export interface SentGoods extends Omit<
  GoodsForm,
  | 'id'
  | 'all_ways'
  | 'cats'
  | 'mch_cats'
  | 'cards'
  | 'coupons'
  | 'attr_groups'
  | 'attr'
  | 'last_id'
  | 'gone'
  | 'running'
> {
  cats: number[];
  mch_cats: number[];
  cards: Pick<GivenReward, 'id' | 'num'>[];
  coupons: Pick<GivenReward, 'id' | 'num'>[];
  attr_groups: AttrGroup[];
  /** The kinds by the values that make them; `change` is what has come to their stock. */
  attr: { id: number; options: number[]; price: string; change: number }[];
}

/** New goods, before anything is typed: they have no choice of kinds. */
export const newGoods = (): GoodsForm => ({
  ...plainKinds(),
  id: 0,
  edition: 0,
  name: '',
  subtitle: '',
  unit: '件',
  pic_url: [],
  original_price: '',
  ways: [],
  all_ways: [],
  cats: [],
  mch_cats: [],
  detail: [],
  cards: [],
  coupons: [],
});

/** The form of some goods, whatever a server leaves out of it. */
export function wholeForm(told: GoodsForm): GoodsForm {
  const form = filledIn(newGoods(), told);
  if (!told.attr_groups.length) return { ...form, ...plainKinds() };
  const numbers = form.attr_groups.flatMap(({ attr_group_id, attr_list }) => [
    attr_group_id,
    ...attr_list.map(({ attr_id }) => attr_id),
  ]);
  const [empty] = plainKinds().attr;
  const attr = told.attr.map((kind) =>
    filledIn({ ...empty!, had: piecesTyped(kind.stock ?? '') ?? 0 }, kind),
  );
  // Adding 1 to those with too many digits changes nothing.
  const last_id = Math.max(...[form.last_id, ...numbers].filter(Number.isSafeInteger));
  const kinds = { ...form, attr, last_id };
  return attr.length ? kinds : { ...kinds, ...withGroups(kinds, form.attr_groups) };
}

export const goodsToEdit = officeCall<{ id: number }, GoodsForm>('goods_edit');
/** The same key, with what is to be saved. */
export const saveGoods = officeCall<{ id: number; form: SentGoods; key?: string }>('goods_edit', {
  sends: 'json',
  once: true,
});

export const toSend = ({ attr, cats, mch_cats, cards, coupons, ...form }: GoodsForm): SentGoods => {
  const { edition, name, subtitle, unit, pic_url, original_price, ways, detail, attr_groups } = form;
  const given = (some: GivenReward[]) => some.map(({ id, num }) => ({ id, num }));
  return {
    edition,
    name,
    subtitle,
    unit,
    pic_url,
    original_price,
    ways,
    detail,
    attr_groups,
    cats: cats.map(({ value }) => value),
    mch_cats: mch_cats.map(({ value }) => value),
    cards: given(cards),
    coupons: given(coupons),
    attr: attr.map(({ id, attr_list, price, stock, had }: EditedKind) => ({
      id,
      options: attr_list.map(({ attr_id }) => attr_id),
      price,
      change: (piecesTyped(stock) ?? had) - had,
    })),
  };
};

/** What was typed before, on top of the pieces that are there now. */
export function takenUp(typed: GoodsForm, now: GoodsForm): GoodsForm {
  const sold = (kind: EditedKind) => {
    const had = now.attr.find(({ id }) => id && id === kind.id)?.had ?? kind.had;
    const typed = piecesTyped(kind.stock);
    const stock = typed === undefined ? kind.stock : String(Math.max(0, had + typed - kind.had));
    return { ...kind, had, stock };
  };
  return { ...typed, running: now.running, attr: typed.attr.map(sold), gone: typed.gone?.map(sold) };
}

export const saysTheSame = (one: GoodsForm, other: GoodsForm) =>
  JSON.stringify(toSend(one)) === JSON.stringify(toSend(other));

/** What was typed after `saved` had been sent, as a change of what came of that. */
export function typedSince(typed: GoodsForm, saved: GoodsForm, now: GoodsForm): GoodsForm {
  const valuesOf = ({ attr_list }: EditedKind) => attr_list.map(({ attr_id }) => attr_id).join();
  const attr = typed.attr.map((kind) => {
    const isIt = (one: EditedKind) => (kind.id ? one.id === kind.id : valuesOf(one) === valuesOf(kind));
    const [was, known] = [saved.attr.find(isIt), now.attr.find(isIt)];
    return was && known ? { ...kind, id: known.id, had: piecesTyped(was.stock) ?? was.had } : kind;
  });
  return { ...typed, edition: now.edition, running: now.running, attr };
}

export const goodsSwitch = officeCall<{ id: number; status: 0 | 1 }>('goods_switch');
export const destroyGoods = officeCall<{ id: number }>('goods_destroy');
/** Asks the mall to let a merchant offer some goods. */
export const applyForGoods = shopCall<{ id: number }>('goods_apply');
