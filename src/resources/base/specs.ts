/**
 * Picking one of several variants by its specs. It knows no record: who has goods tells the groups, and what each
 * variant has of them.
 */

/** Options are known by their ids: two of a group may have the same name. */
type Id = string | number;

export interface Option {
  id: Id;
  name: string;
  picture?: string;
  /** How many pieces of it are taken, where several options can be. */
  taken?: number;
}

export interface Group {
  id: Id;
  name: string;
  options: Option[];
}

export interface Variant<T> {
  /** Its option in each group. */
  specs: Record<Id, Id>;
  stock: number;
  of: T;
}

/** The chosen option of each group; a group without one is open. */
export type Choice = Record<Id, Id | undefined>;

const fits = ({ specs }: Variant<unknown>, choice: Choice) =>
  Object.entries(choice).every(([group, option]) => option === undefined || specs[group] === option);

/** Whether something can still be had with this option, as the other groups are chosen. */
export const canHave = (variants: Variant<unknown>[], choice: Choice, group: Id, option: Id) =>
  variants.some((variant) => variant.stock > 0 && fits(variant, { ...choice, [group]: option }));

/** The groups without a choice. */
export const openGroups = (groups: Group[], choice: Choice) =>
  groups.filter(({ id }) => choice[id] === undefined);

/** What a full choice names; without groups it is the only variant. */
export const picked = <T>(groups: Group[], variants: Variant<T>[], choice: Choice) =>
  openGroups(groups, choice).length ? undefined : variants.find((variant) => fits(variant, choice));

/** The chosen options, as orders say them: "蜜糖色/中号" */
export const choiceText = (groups: Group[], choice: Choice) =>
  openGroups(groups, choice).length
    ? ''
    : groups.map(({ id, options }) => options.find((option) => option.id === choice[id])?.name).join('/');

/** What a choice comes to in goods that have loaded anew: what is gone is open again, and an only option is chosen. */
export const settle = (groups: Group[], variants: Variant<unknown>[], choice: Choice): Choice =>
  Object.fromEntries(
    groups.map(({ id, options }) => {
      const option = options.length === 1 ? options[0] : options.find((one) => one.id === choice[id]);
      return [id, option && canHave(variants, {}, id, option.id) ? option.id : undefined];
    }),
  );
