/*
 * Asks for the user center as the seeded resident and as a visitor, and compares its order counts
 * and its menu with what the server's other parts say. The format of the user center is one
 * variable of the server's module, shared by all users and by both tests. The first test reads the
 * list format, so the second one, which switches to the record, has to switch back at its end.
 */
import { expect, test } from 'vitest';
import { demo } from '../../base/accountRecords';
import { ownServer } from '../../base/answer';
import { openDatabase } from '../../base/database';
import '../orders/orderSeeds';
import './userCenter';
import { askMall, person } from '../../../tests/person';
import { join } from '../plugins';
import { orderList } from '@/resources/mall/orders/order';
import { userCenterConfig, type FixedCenter, type OrderEntry } from '@/resources/mall/pages/userCenter';

openDatabase();

const centerOf = async (ask: typeof askMall | ReturnType<typeof person>['askMall']) =>
  (await ask(userCenterConfig, undefined)).config.user_center;

test('the order bar has the user’s counts from the tabs of the order list', async () => {
  const me = person(demo.resident);
  // Finds the block by its `id`, which works only while the user center is a list; the record has
  // `order_bar` as a field.
  const orderBar = async (ask: Parameters<typeof centerOf>[0]): Promise<OrderEntry[]> =>
    (await centerOf(ask)).find(({ id }: { id: string }) => id === 'order').data.order_bar;
  const counts = (await orderBar(me.askMall)).slice(0, 3).map(({ num }) => num);
  const tabs = [1, 2, 3].map((status) => me.askMall(orderList, { status, page: 1 } as never));
  expect(counts).toEqual((await Promise.all(tabs)).map(({ pagination }) => pagination.totalCount));
  // Two lists of undefined would be equal too. As `num` is undefined for a count of zero, the
  // seeds must give the resident an order in each of the three tabs.
  expect(counts).not.toContain(undefined);
  expect((await orderBar(askMall)).some(({ num }) => num)).toBe(false);
});

test('an operator can keep the older format, with the menu in the same order', async () => {
  const spring = { name: '我的春季', picture: 'spring', page: '/plugins/spring/order/order' };
  join({ menu: () => [{ ...spring, group: 'sales', place: 0 }] });
  const change = (form: string) => ownServer.request(`/local/user-center?form=${form}`);
  expect((await change('table')).status).toBe(400);
  await change('record');
  const center = (await centerOf(askMall)) as FixedCenter;
  const menu = center.menus!.map(({ name }) => name);
  // The plugin's group 'sales' comes after 'own' and before 'help', so its entry is last but one.
  expect([menu[0], ...menu.slice(-2)]).toEqual(['优惠券', '我的春季', '客服']);
  await change('list');
  expect(await centerOf(askMall)).toBeInstanceOf(Array);
});
