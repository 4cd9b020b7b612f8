import { centsOf } from '../base/format';
import { ONLY_OPTION, type AttrGroup, type AttrOption, type GoodsAttr } from '../mall/goods/goods';

/**
 * A variant ("kind") of goods as their form edits it, such as "5斤装，纸箱". Typed values stay texts until they are sent.
 */
export interface EditedKind {
  /** 0 for a new variant. */
  id: number;
  attr_list: GoodsAttr['attr_list'];
  price: string;
  stock: string;
  /** The stock when it was loaded: only the difference is sent, so that pieces sold meanwhile aren't added again. */
  had: number;
  /** The variant was free when it was loaded, so its price may be 0. */
  free?: boolean;
}

/** The spec groups of some goods, and the variants that result from them. */
export interface Kinds {
  attr_groups: AttrGroup[];
  attr: EditedKind[];
  /** The highest id of any group or value so far. Ids are never reused, as carts identify variants by them. */
  last_id: number;
  /** Deleted variants. If the same values are entered again, the variant returns with its price. */
  gone?: EditedKind[];
}

/** Whether the goods have a single variant, and nothing to choose. */
export const hasNoChoice = ({ attr_groups }: Pick<Kinds, 'attr_groups'>) =>
  attr_groups.every(({ attr_list }) => attr_list.length === 1 && attr_list[0]!.attr_name === ONLY_OPTION);

/** "5斤装，纸箱" */
export const nameOfKind = ({ attr_list }: Pick<EditedKind, 'attr_list'>) =>
  attr_list.map(({ attr_name }) => attr_name).join('，');

/** All combinations of one value of each group: each one is a variant. */
const choicesOf = (groups: AttrGroup[]) =>
  groups.reduce<EditedKind['attr_list'][]>(
    (choices, { attr_group_id, attr_group_name, attr_list }) =>
      choices.flatMap((choice) =>
        attr_list.map(({ attr_id, attr_name }) => [
          ...choice,
          { attr_group_id, attr_group_name, attr_id, attr_name },
        ]),
      ),
    [[]],
  );

/** The maximum number of variants. */
export const MOST_KINDS = 300;
/** The number of variants that these groups result in. */
export const countVariants = (groups: AttrGroup[]) =>
  groups.reduce((count, { attr_list }) => count * attr_list.length, 1);

/**
 * Gives a group's values their ids. A value that was deleted and typed again gets its earlier id back. If another value
 * has that id by now, which can happen when a value is renamed, the other one gets a new id from `createId`.
 */
function withStableIds(group: AttrGroup, kinds: EditedKind[], createId: () => number): AttrGroup {
  const earlierValues = kinds
    .flatMap(({ attr_list }) => attr_list)
    .filter(({ attr_group_id }) => attr_group_id === group.attr_group_id);
  const earlierId = (name: string) => earlierValues.find(({ attr_name }) => attr_name === name)?.attr_id;
  const returningIds = new Set(group.attr_list.map(({ attr_name }) => earlierId(attr_name)));
  const attr_list = group.attr_list.map((value) => ({
    ...value,
    attr_id: earlierId(value.attr_name) ?? (returningIds.has(value.attr_id) ? createId() : value.attr_id),
  }));
  return { ...group, attr_list };
}

/**
 * Changes the spec groups, and adapts the variants. Variants that still exist keep their price and stock. New ones get
 * the price of the most similar variant, and a stock of 0.
 */
export function withGroups(kinds: Kinds, groups: AttrGroup[]): Kinds {
  const { attr, gone = [] } = kinds;
  let { last_id } = kinds;
  const attr_groups = groups.map((group) => withStableIds(group, [...attr, ...gone], () => ++last_id));
  // The current and the deleted variants that haven't been found again among the new combinations yet.
  const [remaining, deleted] = [new Set(attr), new Set(gone)];
  /** The number of values that a variant shares with a choice. */
  const sharedValues = (kind: EditedKind, choice: EditedKind['attr_list']) =>
    kind.attr_list.filter(({ attr_id }) => choice.some((one) => one.attr_id === attr_id)).length;
  const nearestTo = (choice: EditedKind['attr_list']) =>
    attr.toSorted((one, other) => sharedValues(other, choice) - sharedValues(one, choice))[0];
  /**
   * Whether a variant continues as this choice: both have the same value in each group that they share. The choice may
   * have a new group, and lack a removed one.
   */
  const continuesAs = (kind: EditedKind, choice: EditedKind['attr_list']) =>
    kind.attr_list.every(({ attr_group_id, attr_id }) => {
      const chosen = choice.find((one) => one.attr_group_id === attr_group_id);
      return !chosen || chosen.attr_id === attr_id;
    });
  /** Whether a deleted variant has exactly these values. */
  const isSameChoice = (kind: EditedKind, choice: EditedKind['attr_list']) =>
    kind.attr_list.length === choice.length && sharedValues(kind, choice) === choice.length;
  // A variant continues as the first choice that fits. After a group was added, other choices fit, too: they become new
  // variants.
  const variants = choicesOf(attr_groups).map((attr_list) => {
    const kind =
      [...remaining].find((one) => continuesAs(one, attr_list)) ??
      [...deleted].find((one) => isSameChoice(one, attr_list));
    if (kind) {
      remaining.delete(kind);
      deleted.delete(kind);
      return { ...kind, attr_list };
    }
    const { price = '', stock = '', free } = nearestTo(attr_list) ?? {};
    // The stock stays empty as long as none was typed for the other variants.
    return { id: 0, price, stock: stock && '0', had: 0, free, attr_list };
  });
  return { attr_groups, last_id, attr: variants, gone: [...remaining, ...deleted] };
}

/**
 * Adds a group without values; the first group replaces the placeholder of goods without a choice. The variants stay as
 * they are until the group gets its values, by `withGroups`.
 */
export function addGroup(kinds: Kinds, attr_group_name: string): Kinds {
  const last_id = kinds.last_id + 1;
  const group = { attr_group_id: last_id, attr_group_name, attr_list: [] };
  return { ...kinds, last_id, attr_groups: [...(hasNoChoice(kinds) ? [] : kinds.attr_groups), group] };
}

/** Removes the group at this position. Without any group the goods have a single variant. */
export function removeGroup(kinds: Kinds, index: number) {
  const groups = kinds.attr_groups.toSpliced(index, 1);
  if (groups.length) return withGroups(kinds, groups);
  const [groupId, valueId] = [kinds.last_id + 1, kinds.last_id + 2];
  const onlyValue = { attr_id: valueId, attr_name: ONLY_OPTION, pic_url: '' };
  return withGroups({ ...kinds, last_id: valueId }, [
    { attr_group_id: groupId, attr_group_name: '规格', attr_list: [onlyValue] },
  ]);
}

/** The groups and variants of new goods: a single variant, as after the removal of all groups. */
export const singleVariant = () => removeGroup({ attr_groups: [], attr: [], last_id: 0 }, 0);

/**
 * Checks a list of names: answers the message `missing` if there are none, or one is empty; `doubled` if one occurs
 * twice.
 */
export function namesFault(names: string[], [missing, doubled]: [string, string]) {
  const typed = names.map((name) => name.trim());
  if (!typed.length || typed.includes('')) return missing;
  if (new Set(typed).size < typed.length) return doubled;
}
export const valuesFault = (values: Pick<AttrOption, 'attr_name'>[]) =>
  namesFault(
    values.map(({ attr_name }) => attr_name),
    ['请输入规格值', '同一规格组下，规格名不能重复'],
  );
export const groupsFault = (groups: Pick<AttrGroup, 'attr_group_name'>[]) =>
  namesFault(
    groups.map(({ attr_group_name }) => attr_group_name),
    ['请输入规格组名称', '规格组名称不能重复'],
  );

const MAX_CENTS = 99_999_999;
/** Parses a price in yuan, and answers cents; undefined if it isn't valid. */
export function parseCents(text: string) {
  const typed = text.normalize('NFKC').trim();
  if (!/^(\d+\.?\d{0,2}|\.\d{1,2})$/.test(typed)) return;
  const cents = centsOf(typed);
  return cents > MAX_CENTS ? undefined : cents;
}

/** The reason why a text isn't a valid price: it is too high, or not a number with up to two decimals. */
const amountFault = (text: string) =>
  Number(text.normalize('NFKC')) * 100 > MAX_CENTS ? `最高${MAX_CENTS / 100}元` : '最多两位小数';

/** The error message for the price of a variant; it may only be 0 with `isFree`. */
export function priceFault(text: string, isFree = false) {
  if (!text.trim()) return '请输入价格';
  const cents = parseCents(text);
  if (cents === undefined) return `价格${amountFault(text)}`;
  if (!cents && !isFree) return '价格最低0.01元';
}

/** Checks the crossed-out old price. It is optional, and must be higher than the lowest current price. */
export function oldPriceFault(text: string, prices: string[]) {
  if (!text.trim()) return;
  const cents = parseCents(text);
  if (cents === undefined) return `原价${amountFault(text)}`;
  if (cents <= Math.min(...prices.map((price) => parseCents(price) ?? 0))) return '原价应高于现在的价格';
}

/** Parses a number of pieces; undefined if it isn't valid. */
export function parsePieces(text: string) {
  const typed = text.normalize('NFKC').trim();
  return /^\d{1,6}$/.test(typed) ? Number(typed) : undefined;
}

export function stockFault(text: string) {
  if (!text.trim()) return '请输入库存';
  if (parsePieces(text) === undefined) return '库存应为整数';
}

export const kindFault = ({ price, stock, free }: EditedKind) => priceFault(price, free) ?? stockFault(stock);
