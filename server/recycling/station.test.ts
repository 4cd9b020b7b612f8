/*
 * Checks the stations and their prices through the server, as several demo users. All tests share
 * one database and run in order, so stations and prices from earlier tests still count in later
 * ones. Importing `./station` registers its tables and calls, which must happen before the
 * database is opened.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { accountByPhone, demo, newSession } from '../base/accountRecords';
import { openDatabase } from '../base/database';
import { ownServer } from '../base/answer';
import './station';
import type { Station, StationPrice } from '@/resources/recycling/station';

/**
 * Answers the data of a successful call, or the message of a refused one, so a refusal is checked
 * by comparing with its text. Each call logs in anew, so moving the clock between calls can't make
 * a session expire.
 */
async function ask(phone: string, path: string, data: object = {}) {
  const headers = { token: newSession(accountByPhone(phone)!.id), 'content-type': 'application/json' };
  const answer = await ownServer.request(path, { method: 'POST', headers, body: JSON.stringify(data) });
  const { data: found, message } = await answer.json();
  return answer.ok ? found : message;
}
const stations = (phone: string): Promise<Station[]> => ask(phone, '/recycle/getRecycleBin');
const form = {
  recycleName: '新站',
  detailedAddress: '和平路1号',
  longitude: '116.4',
  latitude: '39.9',
  address: '',
  recycleUser: '',
  phone: '',
  userId: '',
};

beforeAll(openDatabase);
afterAll(() => void vi.useRealTimers());

test('a station can be changed only by the user who opened it', async () => {
  // The form names another user as the owner, but the station must go to the user who is logged
  // in.
  await ask(demo.resident, '/recycle/addRecycleBin', { ...form, userId: accountByPhone(demo.owner)!.id });
  const nowhere = { ...form, recycleName: '无处', longitude: '', latitude: '' };
  expect(await ask(demo.resident, '/recycle/addRecycleBin', nowhere)).toBe('请在地图上选择站点位置');
  const [mine] = await stations(demo.resident);
  expect(mine).toMatchObject({ recycleName: '新站', state: '0', openDay: '' });

  const price = [{ recyclebinId: mine!.id, classify: '废纸', price: 9 }];
  // Someone else's station gets the same answer as one that doesn't exist. Ownership is checked
  // before anything is stored or shown.
  for (const [path, data] of [
    ['/recycle/updateRecycleBin', { id: mine!.id, state: '1' }],
    ['/recycleClassify/addRecycleClassifyPrice', price],
    ['/recycleClassify/getRecycleClassifyPrice', { recyclebinId: mine!.id }],
  ] as const)
    expect(await ask(demo.owner, path, data)).toBe('站点不存在');
  expect(await stations(demo.resident)).toEqual([mine]);

  await ask(demo.resident, '/recycle/updateRecycleBin', {
    id: mine!.id,
    openDay: '每周三',
    closeDay: '周三',
  });
  // Only the fields that are sent change: the opening days of the previous call must survive this
  // one.
  await ask(demo.resident, '/recycle/updateRecycleBin', { id: mine!.id, state: '1' });
  expect((await stations(demo.resident))[0]).toMatchObject({
    state: '1',
    openDay: '每周三',
    closeDay: '周三',
  });

  const near: Station[] = await ask(
    demo.resident,
    '/recycle/recycleDistance?longitude=116.397&latitude=39.909',
  );
  expect(near.map(({ recycleName }) => recycleName)).toContain('新站');
  // `map` makes a new array, so sorting the expected distances doesn't touch the received order.
  expect(near.map(({ distance }) => distance)).toEqual(
    near.map(({ distance }) => distance).sort((one, other) => one! - other!),
  );
});

test('a station has one price for each category, and a list with an invalid price changes none', async () => {
  const [{ id }] = (await stations(demo.owner)) as [Station];
  const send = (does: string, ...prices: [string, unknown][]) =>
    ask(
      demo.owner,
      `/recycleClassify/${does}RecycleClassifyPrice`,
      // The app also sends the ids of the catalogue, which aren't those of the station's prices.
      prices.map(([classify, price]) => ({ id: '1', recyclebinId: id, classify, price })),
    );
  const prices = async () =>
    (await stations(demo.owner))[0]!.recycleClassifyPriceEntities!.map(({ classify, price }) => [
      classify,
      price,
    ]);

  const before = await prices();
  // The paper price is valid and is stored first; the refusal of the second price must roll it
  // back.
  expect(await send('update', ['废纸', 5], ['塑料', -1])).toContain('塑料');
  expect(await send('update', ['废纸', 5], ['塑料', '一元'])).toContain('塑料');
  expect(await prices()).toEqual(before);

  // An empty price is stored as 0, which means "by agreement".
  await send('update', ['废纸', '1.5'], ['塑料', '']);
  await send('add', ['大件', '0']);
  // Adding a category twice keeps one row, since a station and a category are unique together.
  await send('add', ['大件', '0']);
  await send('del', ['金属', '0']);
  // Prices come in the order of their ids. Updated rows keep their places, and the new category is
  // last.
  expect(await prices()).toEqual([
    ['废纸', 1.5],
    ['塑料', 0],
    ...before.filter(([classify]) => !['废纸', '塑料', '金属'].includes(classify as string)),
    ['大件', 0],
  ]);
});

test('an absurd price of one station does not distort the estimates', async () => {
  const today = async (): Promise<StationPrice[]> => ask(demo.resident, '/recycleClassify/priceDay');
  const before = await today();
  await ask(demo.tenant, '/recycle/addRecycleBin', form);
  const [{ id }] = (await stations(demo.tenant)) as [Station];
  const prices = ['废纸', '大件'].map((classify) => ({ recyclebinId: id, classify, price: 10_000 }));
  // Adding ignores the price and updating changes only existing rows, so both calls are needed, in
  // this order.
  for (const does of ['add', 'update'])
    await ask(demo.tenant, `/recycleClassify/${does}RecycleClassifyPrice`, prices);
  // Until now no bulky price above 0 was stored, so the category was missing from `before`.
  const bulky = { classify: '大件', price: '10000.00' };
  // Bulky goods have no usual price to compare with, so any price counts.
  expect(await today()).toEqual([...before, expect.objectContaining(bulky)]);
  // With 10,000 counted among the seven stations that buy paper, its average would be above 1,400
  // yuan.
  expect(await ask(demo.resident, '/recycleClassify/priceAvg', { classifyCode: '1', kilo: 1 })).toBeLessThan(
    2,
  );
});

test('the prices of a station can change only once a day, even by dropping a category and taking it again', async () => {
  // Ten minutes before midnight in local time, so that a short step later leads to another day.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-01T23:50') });
  // The second station still has its first prices, as the tests above changed only the first one.
  const [, { id }] = (await stations(demo.owner)) as [Station, Station];
  const send = (does: string, price: number | string, classify = '废纸') =>
    ask(demo.owner, `/recycleClassify/${does}RecycleClassifyPrice`, [{ recyclebinId: id, classify, price }]);
  const paper = async () => {
    const { list, changedToday } = await ask(demo.owner, '/recycleClassify/getRecycleClassifyPrice', {
      recyclebinId: id,
    });
    return [list.find(({ classify }: StationPrice) => classify === '废纸')?.price, changedToday];
  };
  const [before] = await paper();
  const no = '价格每日只可修改一次，请明天再改';
  // Sending the same price again doesn't count as a change.
  await send('update', before);
  // The update skips rows that already have this price, so no day of change is recorded.
  expect(await paper()).toEqual([before, false]);
  await send('update', 0.81);
  // The first entry has no category and falls back to paper. The second shows that the limit holds
  // for the whole station, not for each category.
  for (const [price, kind] of [[81], [1, '塑料']] as const)
    expect(await send('update', price, kind)).toBe(no);
  // The text "0.81" equals the stored number, so it changes nothing and is accepted even after the
  // day's change.
  expect(await send('update', '0.81')).not.toBe(no);
  expect(await paper()).toEqual([0.81, true]);
  await send('del', 0);
  // The category comes back with the price 0, not 81. Setting 81 afterwards is a change, so it is
  // refused and 0 remains.
  await send('add', 81);
  expect(await send('update', 81)).toBe(no);
  expect(await paper()).toEqual([0, true]);
  // Only 20 minutes have passed, but the limit goes by the calendar day, not by 24 hours.
  vi.setSystemTime(new Date('2027-03-02T00:10'));
  expect((await paper())[1]).toBe(false);
  await send('update', 0.9);
  expect(await paper()).toEqual([0.9, true]);
});
