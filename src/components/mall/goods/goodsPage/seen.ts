import type { MallGoods } from '@/resources/mall/goods/goods';
import { nameOf } from '@/resources/mall/goods/goodsName';

/** What a list has shown of some goods: it rides along to their page. */
export interface SeenGoods {
  picture: string;
  name: string;
  price: string;
}

export const asSeen = (
  { cover_pic: picture, ...goods }: Pick<MallGoods, 'cover_pic' | 'name' | 'goods_name'>,
  price: string,
): { record: { seen: SeenGoods } } => ({ record: { seen: { picture, name: nameOf(goods), price } } });
