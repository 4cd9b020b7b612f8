/**
 * The name of goods, which malls send in either field. In a file of its own, as the home tab needs nothing else of
 * goods.
 */
export const nameOf = ({ name, goods_name = '' }: { name?: string; goods_name?: string }) =>
  name || goods_name;
