/** What goods are called, in whichever of the two fields a mall says it. By itself, as the home tab needs no more of goods. */
export const nameOf = ({ name, goods_name = '' }: { name?: string; goods_name?: string }) =>
  name || goods_name;
