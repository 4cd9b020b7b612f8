import type { MallGoods } from '@/resources/mall/goods/goods';
import { nameOf } from '@/resources/mall/goods/goodsName';

/** The preview of goods that a list passes to their page, which shows it until the goods are loaded. */
export interface GoodsPreview {
  picture: string;
  name: string;
  price: string;
}

/** The option of `openPage` that passes the preview to the goods' page, in its page record. */
export const withPreview = (
  { cover_pic: picture, ...goods }: Pick<MallGoods, 'cover_pic' | 'name' | 'goods_name'>,
  price: string,
): { record: { seen: GoodsPreview } } => ({ record: { seen: { picture, name: nameOf(goods), price } } });
