import { withDefaults } from '../base/filledIn';
import { officeCall, shopCall } from './call';
import type { CatNode } from './category';
import { parsePieces, singleVariant, withGroups, type EditedKind, type Kinds } from './kinds';
import type { GivenReward } from './reward';
import type { SendType } from '../mall/orders/checkout';
import type { DetailBlock } from '../mall/goods/description';
import type { Approval, AttrGroup } from '../mall/goods/goods';

/** Goods in the list of an office. */
export interface OfficeGoods {
  id: number;
  name: string;
  /** The price of the cheapest variant, in yuan. */
  price: string;
  goods_stock: number;
  /** Only in the mall's own office. */
  goodsWarehouse?: { cover_pic: string };
  /** The next fields are only in a merchant's office. */
  cover_pic?: string;
  /** 1: on sale. */
  status?: 0 | 1;
  /** Whether the mall has approved the goods, and the reason if it hasn't. */
  mch_goods?: { status: Approval; reason?: string };
}

/**
 * The office's goods: "1" finds those on sale, "0" the others, and an empty `status` all of them. `is_goods_audit` 1:
 * the mall has to approve a merchant's goods. In merchants' offices this call is named "manage_goods".
 */
export const officeGoods = officeCall<
  { status: string; keyword: string; page: number; size: number },
  { list: OfficeGoods[]; is_goods_audit: 0 | 1 }
>('goods', { method: 'GET' }, 'manage_goods');

/**
 * The form of some goods. The server keeps all other fields of the goods as they are.
 *
 * From `Kinds` come the groups of options (`attr_groups`), such as size and colour, and the variants that result from
 * them: the current ones (`attr`), and those that the user has deleted (`gone`). `last_id` is the highest id of a group
 * or option so far; a new one gets the next id. In a variant, `stock` is the text in its field, and `had` the stock
 * that was loaded.
 */
export interface GoodsForm extends Kinds {
  /** 0 for new goods. */
  id: number;
  /** The version that was loaded: if the goods have been saved elsewhere since, the server refuses the form. */
  edition: number;
  name: string;
  subtitle: string;
  unit: string;
  /** The first one is the cover. */
  pic_url: string[];
  /** The old price, which is shown crossed out; empty if there is none. */
  original_price: string;
  /** The chosen delivery methods, and all that the shop offers; empty for goods that need no delivery. */
  ways: SendType[];
  all_ways: SendType[];
  /** The categories in the mall, and in the merchant's own shop. */
  cats: CatNode[];
  mch_cats: CatNode[];
  detail: DetailBlock[];
  /** Cards and coupons that buyers get with the goods; only for the mall's own goods. */
  cards: GivenReward[];
  coupons: GivenReward[];
  /** Running sales of the goods, such as "2个拼团". Each one ends when all of its variants (ids: `kinds`) are deleted. */
  running?: { words: string; kinds: number[] }[];
}

/** The running sales that end because the form leaves out all of their variants. */
export const endedSales = ({ running = [], attr }: Pick<GoodsForm, 'running' | 'attr'>) =>
  running.filter(({ kinds }) => !attr.some(({ id }) => kinds.includes(id))).map(({ words }) => words);

/** The form as it is sent. */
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
  /** The variants, each with the ids of its `options`; `change` is the difference to the stock that was loaded. */
  attr: { id: number; options: number[]; price: string; change: number }[];
}

/** The form of new goods; they have a single variant. */
export const newGoods = (): GoodsForm => ({
  ...singleVariant(),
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

/** Completes a form from the server with defaults for the fields that it has left out. */
export function completeForm(loaded: GoodsForm): GoodsForm {
  const form = withDefaults(newGoods(), loaded);
  // Goods without a choice have a group, too, with a single option. So if there is no group, the server has left it out.
  if (!loaded.attr_groups.length) return { ...form, ...singleVariant() };
  const ids = form.attr_groups.flatMap(({ attr_group_id, attr_list }) => [
    attr_group_id,
    ...attr_list.map(({ attr_id }) => attr_id),
  ]);
  const [emptyVariant] = singleVariant().attr;
  const attr = loaded.attr.map((kind) =>
    withDefaults({ ...emptyVariant!, had: parsePieces(kind.stock ?? '') ?? 0 }, kind),
  );
  // Ids with too many digits are ignored: adding 1 wouldn't change them.
  const last_id = Math.max(...[form.last_id, ...ids].filter(Number.isSafeInteger));
  const completed = { ...form, attr, last_id };
  // If the server has left out the variants, they follow from the groups of options.
  return attr.length ? completed : { ...completed, ...withGroups(completed, form.attr_groups) };
}

export const goodsToEdit = officeCall<{ id: number }, GoodsForm>('goods_edit');
/** Saves the form; the path is the same as for loading it. `key` is the idempotency key. */
export const saveGoods = officeCall<{ id: number; form: SentGoods; key?: string }>('goods_edit', {
  sends: 'json',
  once: true,
});

/** Converts the form into what the server gets. */
export const formToSend = ({ attr, cats, mch_cats, cards, coupons, ...form }: GoodsForm): SentGoods => {
  const { edition, name, subtitle, unit, pic_url, original_price, ways, detail, attr_groups } = form;
  const idsAndNumbers = (rewards: GivenReward[]) => rewards.map(({ id, num }) => ({ id, num }));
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
    cards: idsAndNumbers(cards),
    coupons: idsAndNumbers(coupons),
    attr: attr.map(({ id, attr_list, price, stock, had }: EditedKind) => ({
      id,
      options: attr_list.map(({ attr_id }) => attr_id),
      price,
      change: (parsePieces(stock) ?? had) - had,
    })),
  };
};

/**
 * Applies the user's unsaved input (`typed`) to the form that the server has just answered (`current`). Both have the
 * same `edition`, so only stocks and running sales can have changed on the server since. If the user has changed a
 * stock, the difference is added to the current one.
 */
export function applyDraft(typed: GoodsForm, current: GoodsForm): GoodsForm {
  const withCurrentStock = (kind: EditedKind) => {
    // New variants, which have no id yet (0), aren't on the server.
    const had = current.attr.find(({ id }) => id && id === kind.id)?.had ?? kind.had;
    const typedStock = parsePieces(kind.stock);
    const stock = typedStock === undefined ? kind.stock : String(Math.max(0, had + typedStock - kind.had));
    return { ...kind, had, stock };
  };
  return {
    ...typed,
    running: current.running,
    attr: typed.attr.map(withCurrentStock),
    gone: typed.gone?.map(withCurrentStock),
  };
}

/** Whether two forms send the same values. */
export const isSameForm = (one: GoodsForm, other: GoodsForm) =>
  JSON.stringify(formToSend(one)) === JSON.stringify(formToSend(other));

/**
 * Keeps what the user has typed since a form was sent. `saved` is that form, which the server has saved, and `current`
 * is the form that the server has just answered: it has the ids of new variants. In each variant, `had` becomes the
 * stock that was sent, because the user has changed that one since.
 */
export function applyLaterInput(typed: GoodsForm, saved: GoodsForm, current: GoodsForm): GoodsForm {
  const optionIdsOf = ({ attr_list }: EditedKind) => attr_list.map(({ attr_id }) => attr_id).join();
  const withSavedStock = (kind: EditedKind) => {
    // New variants have no id yet: their options identify them.
    const isSameKind = (one: EditedKind) =>
      kind.id ? one.id === kind.id : optionIdsOf(one) === optionIdsOf(kind);
    // The variant as it was sent, and as the server has stored it.
    const [sent, stored] = [saved.attr.find(isSameKind), current.attr.find(isSameKind)];
    return sent && stored ? { ...kind, id: stored.id, had: parsePieces(sent.stock) ?? sent.had } : kind;
  };
  return {
    ...typed,
    edition: current.edition,
    running: current.running,
    attr: typed.attr.map(withSavedStock),
    gone: typed.gone?.map(withSavedStock),
  };
}

/** Puts goods on sale (`status` 1), or takes them off (0). */
export const goodsSwitch = officeCall<{ id: number; status: 0 | 1 }>('goods_switch');
export const destroyGoods = officeCall<{ id: number }>('goods_destroy');
/** Asks the mall to approve a merchant's goods. */
export const applyForGoods = shopCall<{ id: number }>('goods_apply');
