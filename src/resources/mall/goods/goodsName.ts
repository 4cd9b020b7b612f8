/**
 * The name of goods, which malls send in either field. In a file of its own, so that the home tab doesn't have to load
 * `goods.ts`.
 */
export const nameOf = ({ name, goods_name = '' }: { name?: string; goods_name?: string }) =>
  name || goods_name;
