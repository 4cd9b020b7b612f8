import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import '../orders/simulatedOffice';
import '../orders/order';
import './giftSeeds';
import { sleep } from '../../../tests/buyer';
import { person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { openDatabase, rows } from '../../base/database';
import { DAY } from '@/resources/base/time';
import { joinedGifts, joinGift, sentGifts } from '@/resources/mall/plugins/gift';

beforeAll(openDatabase);
afterEach(() => void vi.useRealTimers());

test('whoever comes weeks later finds gifts in each state, and a draw that lacks only them', async () => {
  // A login doesn't last that long.
  const me = () => person(demo.resident);
  const states = async () => {
    const all = await Promise.all(
      [sentGifts, joinedGifts].map((call) => me().askMall(call, { page: 1, size: 50 })),
    );
    return all.map(({ list }) => list.map(({ status }: { status: string }) => status));
  };
  const [sent, joined] = await states();
  // Flows count on what they have. Chances in a game are another matter.
  const brought = `json_remove(reward, '$.chances') NOT IN ('{}', '{"integral":0,"balance":0}')`;
  expect(rows(`SELECT reward FROM mall_rewards WHERE account = ? AND ${brought}`, me().id)).toEqual([]);
  for (const state of ['待领取', '待开奖', '已领取', '已开奖', '已完成', '已退款'])
    expect(sent).toContain(state);
  for (const state of ['待填写地址', '待开奖', '待收货', '未中奖', '已完成']) expect(joined).toContain(state);
  sleep(60 * DAY);
  expect(await states()).toEqual([sent, joined]);
  await me().askMall(joinGift, { gift_id: 200000000000001, turn_no: '' });
  expect((await states())[1][0]).toMatch(/待填写地址|未中奖/);
});
