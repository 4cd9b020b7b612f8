/**
 * Picking one of several variants by its specs. It knows no record: who has goods tells the groups, and what each
 * variant has of them.
 */

export interface Group {
  name: string;
  values: string[];
}

export interface Variant<T> {
  /** Its value in each group. */
  specs: Record<string, string>;
  stock: number;
  of: T;
}

/** The chosen value of each group; a group without one is open. */
export type Choice = Record<string, string | undefined>;

const fits = ({ specs }: Variant<unknown>, choice: Choice) =>
  Object.entries(choice).every(([group, value]) => !value || specs[group] === value);

/** Whether something can still be had with this value, as the other groups are chosen. */
export const canHave = (variants: Variant<unknown>[], choice: Choice, group: string, value: string) =>
  variants.some((variant) => variant.stock > 0 && fits(variant, { ...choice, [group]: value }));

/** The groups without a choice. */
export const openGroups = (groups: Group[], choice: Choice) => groups.filter(({ name }) => !choice[name]);

/** What a full choice names; without groups it is the only variant. */
export const picked = <T>(groups: Group[], variants: Variant<T>[], choice: Choice) =>
  openGroups(groups, choice).length ? undefined : variants.find((variant) => fits(variant, choice));

/** The chosen values, as orders say them: "蜜糖色/中号" */
export const choiceText = (groups: Group[], choice: Choice) =>
  openGroups(groups, choice).length ? '' : groups.map(({ name }) => choice[name]).join('/');
