/** Some pieces of one kind, on their way to the order page. */
export interface SubmitGoodsItem {
  id: number;
  attrs: { attr_id: number; attr_group_id: number }[];
  num: number;
  cat_id: 0;
  goods_attr_id: number;
  /** The line of the cart that they come from. */
  cart_id?: number;
}

/** What is ordered of one shop; a sale adds keys of its own. */
export interface SubmitMchEntry {
  /** 0 stands for the mall itself. */
  mch_id: number;
  goods_list: SubmitGoodsItem[];
  [ofTheSale: string]: unknown;
}
