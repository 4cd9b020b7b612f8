import { expect, test } from 'vitest';
import { orderAtCounter, type ToldOrder } from './clerk';
import { goodsShown } from '../orders/order';

test('goods that a server only names can be taken from the shelf', () => {
  const attr_list = [{ attr_group_name: '口味', attr_name: '三鲜' }];
  const line = { id: 1, num: 2, total_price: '39.80', attr_list };
  const goods = { goodsWarehouse: { name: '水饺', cover_pic: '/dumplings.png' } };
  const [shown] = orderAtCounter({ detail: [{ ...line, goods }] } as unknown as ToldOrder).detail;
  expect(goodsShown(shown!.goods_info)).toMatchObject({
    name: '水饺',
    picture: '/dumplings.png',
    options: '三鲜',
    price: '¥19.90',
  });
});
