/** What a list has shown of some goods: it rides along to their page. */
export interface SeenGoods {
  picture: string;
  name: string;
  price: string;
}
