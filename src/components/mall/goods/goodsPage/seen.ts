import type { MallGoods } from '@/resources/mall/goods/goods';

/** What a list has shown of some goods: it rides along to their page. */
export interface SeenGoods {
  picture: string;
  name: string;
  price: string;
}

export const asSeen = (
  { cover_pic: picture, name }: Pick<MallGoods, 'cover_pic' | 'name'>,
  price: string,
): { record: SeenGoods } => ({ record: { picture, name, price } });
