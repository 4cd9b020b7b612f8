import { centsOf } from '../base/format';
import type { AttrGroup, AttrOption, GoodsAttr } from '../mall/goods/goods';

/** A kind of some goods as their form has it; what is typed stays text until it is sent. */
export interface EditedKind {
  /** 0 as long as it is new. */
  id: number;
  attr_list: GoodsAttr['attr_list'];
  price: string;
  stock: string;
  /** What the stock was when it was read: only the difference is sent, so that what is sold meanwhile stays sold. */
  had: number;
  /** It has cost nothing so far, and may go on so. */
  free?: boolean;
}

/** What can be chosen of some goods, with all the kinds that this makes. */
export interface Kinds {
  attr_groups: AttrGroup[];
  attr: EditedKind[];
  /** The highest number that a group or a value has ever had here. None is given out twice: carts know kinds by them. */
  last_id: number;
  /** Kinds that were there before: with the same values they are back, at their price. */
  gone?: EditedKind[];
}

/** Stands for having no choice. */
export const ONLY = '默认';

/** There is nothing to choose. */
export const isPlain = ({ attr_groups }: Pick<Kinds, 'attr_groups'>) =>
  attr_groups.every(({ attr_list }) => attr_list.length === 1 && attr_list[0]!.attr_name === ONLY);

/** "5斤装，纸箱" */
export const nameOfKind = ({ attr_list }: Pick<EditedKind, 'attr_list'>) =>
  attr_list.map(({ attr_name }) => attr_name).join('，');

/** Every way to choose one value of each group. */
const choicesOf = (groups: AttrGroup[]) =>
  groups.reduce<EditedKind['attr_list'][]>(
    (all, { attr_group_id, attr_group_name, attr_list }) =>
      all.flatMap((some) =>
        attr_list.map(({ attr_id, attr_name }) => [
          ...some,
          { attr_group_id, attr_group_name, attr_id, attr_name },
        ]),
      ),
    [[]],
  );

/** As many as one goods can have. */
export const MOST_KINDS = 300;
export const countOf = (groups: AttrGroup[]) =>
  groups.reduce((count, { attr_list }) => count * attr_list.length, 1);

/** A value with the name of one that was there before is that one again, also where it was deleted and typed anew. */
function named(group: AttrGroup, kinds: EditedKind[], freshId: () => number): AttrGroup {
  const before = kinds
    .flatMap(({ attr_list }) => attr_list)
    .filter(({ attr_group_id }) => attr_group_id === group.attr_group_id);
  const idOf = (name: string) => before.find(({ attr_name }) => attr_name === name)?.attr_id;
  const taken = new Set(group.attr_list.map(({ attr_name }) => idOf(attr_name)));
  const attr_list = group.attr_list.map((value) => ({
    ...value,
    attr_id: idOf(value.attr_name) ?? (taken.has(value.attr_id) ? freshId() : value.attr_id),
  }));
  return { ...group, attr_list };
}

/**
 * The kinds that other groups make of those that there were. One that is still there stays itself, with its price and
 * stock; new ones cost what the one does that is most like them, and wait for their pieces.
 */
export function withGroups({ attr, gone = [], ...kinds }: Kinds, groups: AttrGroup[]): Kinds {
  let { last_id } = kinds;
  const attr_groups = groups.map((group) => named(group, [...attr, ...gone], () => ++last_id));
  const left = new Set(attr);
  const alike = (kind: EditedKind, choice: EditedKind['attr_list']) =>
    kind.attr_list.filter(({ attr_id }) => choice.some((one) => one.attr_id === attr_id)).length;
  const nearestTo = (choice: EditedKind['attr_list']) =>
    attr.toSorted((one, other) => alike(other, choice) - alike(one, choice))[0];
  const isStill = (kind: EditedKind, choice: EditedKind['attr_list']) =>
    kind.attr_list.every(({ attr_group_id, attr_id }) => {
      const now = choice.find((one) => one.attr_group_id === attr_group_id);
      return !now || now.attr_id === attr_id;
    });
  const back = new Set(gone);
  const isBack = (kind: EditedKind, choice: EditedKind['attr_list']) =>
    kind.attr_list.length === choice.length && alike(kind, choice) === choice.length;
  const now = choicesOf(attr_groups).map((attr_list) => {
    const kind =
      [...left].find((one) => isStill(one, attr_list)) ?? [...back].find((one) => isBack(one, attr_list));
    if (kind) {
      left.delete(kind);
      back.delete(kind);
      return { ...kind, attr_list };
    }
    const { price = '', stock = '', free } = nearestTo(attr_list) ?? {};
    return { id: 0, price, stock: stock && '0', had: 0, free, attr_list };
  });
  return { attr_groups, last_id, attr: now, gone: [...left, ...back] };
}

/** A further group; with the first one there is a choice at last. */
export function addGroup(kinds: Kinds, attr_group_name: string): Kinds {
  const last_id = kinds.last_id + 1;
  const group = { attr_group_id: last_id, attr_group_name, attr_list: [] };
  return { ...kinds, last_id, attr_groups: [...(isPlain(kinds) ? [] : kinds.attr_groups), group] };
}

/** Without the last one there is nothing to choose any more. */
export function removeGroup(kinds: Kinds, at: number) {
  const groups = kinds.attr_groups.toSpliced(at, 1);
  if (groups.length) return withGroups(kinds, groups);
  const [group, value] = [kinds.last_id + 1, kinds.last_id + 2];
  const only = { attr_id: value, attr_name: ONLY, pic_url: '' };
  return withGroups({ ...kinds, last_id: value }, [
    { attr_group_id: group, attr_group_name: '规格', attr_list: [only] },
  ]);
}

/** Those of new goods. */
export const plainKinds = () => removeGroup({ attr_groups: [], attr: [], last_id: 0 }, 0);

/** Why some names can't stand side by side; nothing where they can. */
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

const MOST_CENTS = 99_999_999;
/** An amount in yuan, in cents; nothing for what isn't one. */
export function centsTyped(text: string) {
  const typed = text.normalize('NFKC').trim();
  const cents = /^(\d+\.?\d{0,2}|\.\d{1,2})$/.test(typed) ? centsOf(typed) : MOST_CENTS + 1;
  return cents > MOST_CENTS ? undefined : cents;
}

/** What is wrong with an amount that isn't one. */
const amountFault = (text: string) =>
  Number(text.normalize('NFKC')) * 100 > MOST_CENTS ? `最高${MOST_CENTS / 100}元` : '最多两位小数';

export function priceFault(text: string, isFree = false) {
  if (!text.trim()) return '请输入价格';
  const cents = centsTyped(text);
  if (cents === undefined) return `价格${amountFault(text)}`;
  if (!cents && !isFree) return '价格最低0.01元';
}

/** The old price is struck through beside the new one, where there is one. */
export function originalFault(text: string, prices: string[]) {
  if (!text.trim()) return;
  const cents = centsTyped(text);
  if (cents === undefined) return `原价${amountFault(text)}`;
  if (cents <= Math.min(...prices.map((price) => centsTyped(price) ?? 0))) return '原价应高于现在的价格';
}

/** A number of pieces; nothing for what isn't one. */
export function piecesTyped(text: string) {
  const typed = text.normalize('NFKC').trim();
  return /^\d{1,6}$/.test(typed) ? Number(typed) : undefined;
}

export function stockFault(text: string) {
  if (!text.trim()) return '请输入库存';
  if (piecesTyped(text) === undefined) return '库存应为整数';
}

export const kindFault = ({ price, stock, free }: EditedKind) => priceFault(price, free) ?? stockFault(stock);
