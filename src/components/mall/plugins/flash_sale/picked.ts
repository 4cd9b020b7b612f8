import { putIntoCart } from '@/components/mall/orders/cart';
import type { SalePicker } from '@/components/mall/goods/uAttr/pickedIn';
import { ask } from '@/core/request';
import { addToFlashCart } from '@/resources/mall/plugins/flashSale';

/** Changes the picker of goods in a flash sale: a call of the sale puts the chosen pieces into the cart. */
export const flashSalePicker: SalePicker = {
  name: 'flash_sale',
  addToCart: (kind, num) =>
    putIntoCart(kind, num, () =>
      ask(addToFlashCart, { flash_sale_goods_id: kind.goods_id, attr_id: kind.id, num }),
    ),
};
