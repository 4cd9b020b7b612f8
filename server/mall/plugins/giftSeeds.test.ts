/*
 * Reads one demo user's gift lists through the app's own calls and compares their states over
 * time. The first reading is the standard for the one after the wait, so the join, which changes
 * the data, has to come last.
 */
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

test('the seeds have gifts in each state, also weeks later, and a draw that lacks one participant', async () => {
  // Logs in anew each time: logins expire meanwhile.
  const me = () => person(demo.resident);
  // Answers two lists of status texts, sent gifts before joined ones, each with the latest gift
  // first.
  const states = async () => {
    const all = await Promise.all(
      [sentGifts, joinedGifts].map((call) => me().askMall(call, { page: 1, size: 50 })),
    );
    return all.map(({ list }) => list.map(({ status }: { status: string }) => status));
  };
  const [sent, joined] = await states();
  // The gifts bring no points or balance, on whose amounts other tests rely; chances for games are allowed.
  const hasValue = `json_remove(reward, '$.chances') NOT IN ('{}', '{"integral":0,"balance":0}')`;
  expect(rows(`SELECT reward FROM mall_rewards WHERE account = ? AND ${hasValue}`, me().id)).toEqual([]);
  for (const state of ['待领取', '待开奖', '已领取', '已开奖', '已完成', '已退款'])
    expect(sent).toContain(state);
  for (const state of ['待填写地址', '待开奖', '待收货', '未中奖', '已完成']) expect(joined).toContain(state);
  sleep(60 * DAY);
  expect(await states()).toEqual([sent, joined]);
  // The empty `turn_no` stands for the gift's own link, not for a share passed on.
  await me().askMall(joinGift, { gift_id: 200000000000001, turn_no: '' });
  // `[1][0]` is the newest joined entry, so the part just created. Both results of the draw are
  // accepted, but no longer '待开奖'.
  expect((await states())[1][0]).toMatch(/待填写地址|未中奖/);
});
