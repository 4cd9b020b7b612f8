import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import '../orders/cart';
import '../orders/checkout';
import '../orders/office';
import '../pages/config';
import { linesOf } from '../orders/orderRecords';
import { officeWorks } from '../../../tests/buyer';
import { newBuyer, stock, unwanted } from '../../../tests/mallBuyer';
import { demo } from '../../base/accounts';
import { openDatabase, run } from '../../base/database';
import { applyForRefund, refundDetail } from '@/resources/mall/refund';
import { mallStatus } from '@/resources/mall/shop';

beforeAll(openDatabase);
afterEach(() => void vi.useRealTimers());

const [RICE, FRUIT] = [1, 3];

test('a shop sells in its hours alone, and says when it opens again', async () => {
  const me = await newBuyer();
  const kind = stock('当季新米', 60_00);
  const opening = { hours: [['08:00:00', '20:00:00']], closed_until: '' };
  run('UPDATE mall_shops SET opening = ? WHERE id = ?', JSON.stringify(opening), RICE);

  const at = (hour: number) =>
    vi.useFakeTimers({ toFake: ['Date'], now: new Date().setHours(hour, 0, 0, 0) });
  const status = async () => (await me.askMall(mallStatus, { mch_id_list: [RICE] }))[1];
  at(19);
  expect(await status()).toMatchObject({ mch_id: RICE, is_open: 1, auto_open_text: '' });
  const form = [me.shop(kind, 1)];
  await me.preview(form);
  at(20);
  expect(await status()).toMatchObject({ is_open: 2, auto_open_text: '明天08:00开始营业' });
  expect(await me.submit(form)).toBe('邻里粮油已打烊，暂时不能购买');
  vi.setSystemTime(Date.now() + 12 * 3600_000);
  expect(await status()).toMatchObject({ is_open: 1 });
  expect(await me.submit(form)).toMatchObject({ token: expect.anything() });
});

test('what is given back goes to the shop that it came from, and to the mall where that has no address', async () => {
  const me = await newBuyer();
  await me.pay(await me.order([me.shop(stock('雪花香梨', 22_00), 1)]));
  officeWorks();
  const [line] = linesOf(me.last());
  const form = { ...unwanted, id: line!.id, type: 1, goods_status: '', refund_price: '22.00' } as const;
  const { id } = await me.askMall(applyForRefund, form);
  const address = async () => (await me.askMall(refundDetail, { id })).detail;
  expect(await address()).toMatchObject({
    ...{ refund_name: '橙子家果铺售后', refund_mobile: demo.merchant },
    refund_address: expect.stringMatching(/滨江花园南门东侧3号$/),
  });
  run('DELETE FROM mall_return_addresses WHERE mch = ?', FRUIT);
  expect(await address()).toMatchObject({ refund_name: '邻里商城售后', refund_mobile: '010-01234567' });
});
