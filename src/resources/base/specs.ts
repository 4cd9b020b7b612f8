/**
 * Choosing a variant of some goods by its specs, such as colour and size. The mall and the storefront both use it: each
 * provides its goods' spec groups with their options, and the variants.
 */

/** Options are told apart by ids, as two in a group may have the same name. */
type Id = string | number;

export interface Option {
  id: Id;
  name: string;
  picture?: string;
  /** How many pieces of this option are chosen, if several options can be. */
  taken?: number;
}

/** A spec group, such as "colour". */
export interface Group {
  id: Id;
  name: string;
  options: Option[];
}

export interface Variant<T> {
  /** The variant's option in each group. */
  specs: Record<Id, Id>;
  stock: number;
  /** The shop's own record of the variant. */
  of: T;
}

/** The chosen option of each group; undefined if none is chosen yet. */
export type Choice = Record<Id, Id | undefined>;

/** Whether a variant has all options that are chosen so far. */
const fits = ({ specs }: Variant<unknown>, choice: Choice) =>
  Object.entries(choice).every(([group, option]) => option === undefined || specs[group] === option);

/** Whether a variant with this option and the choices in the other groups is in stock. */
export const isOptionAvailable = (variants: Variant<unknown>[], choice: Choice, group: Id, option: Id) =>
  variants.some((variant) => variant.stock > 0 && fits(variant, { ...choice, [group]: option }));

/** The groups in which no option is chosen yet. */
export const unchosenGroups = (groups: Group[], choice: Choice) =>
  groups.filter(({ id }) => choice[id] === undefined);

/** The chosen variant, once each group has a choice; goods without groups have a single variant. */
export const chosenVariant = <T>(groups: Group[], variants: Variant<T>[], choice: Choice) =>
  unchosenGroups(groups, choice).length ? undefined : variants.find((variant) => fits(variant, choice));

/** The chosen options as orders name them: "蜜糖色/中号"; empty until each group has a choice. */
export const choiceText = (groups: Group[], choice: Choice) =>
  unchosenGroups(groups, choice).length
    ? ''
    : groups.map(({ id, options }) => options.find((option) => option.id === choice[id])?.name).join('/');

/** Adapts a choice to reloaded goods: drops options that are sold out or deleted, and chooses a group's only option. */
export const updateChoice = (groups: Group[], variants: Variant<unknown>[], choice: Choice): Choice =>
  Object.fromEntries(
    groups.map(({ id, options }) => {
      const option = options.length === 1 ? options[0] : options.find((one) => one.id === choice[id]);
      // Without a choice (`{}`) an option is available if any variant with it is in stock.
      return [id, option && isOptionAvailable(variants, {}, id, option.id) ? option.id : undefined];
    }),
  );
