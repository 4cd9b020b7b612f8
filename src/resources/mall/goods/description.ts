/** One piece of what is said of some goods. A text is never markup. */
export interface DetailBlock {
  type: 'line' | 'img' | 'text';
  /** Of a picture; empty while it is on its way. */
  pic_url?: string;
  text?: string;
}
