/*
 * Looks up places by address and by position through the `/local/places` route, and checks that
 * both ways lead to the same house.
 */
import { expect, test } from 'vitest';
import './map';
import { ownServer } from '../base/answer';
import { positionOf } from './town';

const find = async (keyword: string, at?: ReturnType<typeof positionOf>) => {
  const query = new URLSearchParams({
    keyword,
    longitude: `${at?.longitude ?? ''}`,
    latitude: `${at?.latitude ?? ''}`,
  });
  const told = await ownServer.request(`/local/places?${query}`);
  return (await told.json()) as (ReturnType<typeof positionOf> & { name: string; address: string })[];
};

test.each([
  ['和平路36号', '和平路36号'],
  ['滨江街道和平路36', '和平路36号'],
  ['北京市东城区和平路36号', '和平路36号'],
  ['滨江街道 和平路36号', '和平路36号'],
  ['滨江大道480号', '滨江大道480号'],
  ['中心大街1号', '中心大街1号'],
  ['海棠街7号', '海棠街7号'],
])('%s is found, and a tap at its position finds the same address, near or far', async (keyword, name) => {
  for (const near of [undefined, positionOf([3, -2]), positionOf([-70, 95])]) {
    const [house] = await find(keyword, near);
    expect(house).toMatchObject({ name, address: `滨江街道${name}` });
    // With an empty keyword, only the position of the house that was just found is left to search
    // by, as with a tap on the map.
    const [tapped] = await find('', house);
    expect(tapped!.address).toContain(name);
  }
});

// A near miss must give an empty list and not the closest match: 和平路36号 exists, but neither a
// longer street name nor a trailing digit may lead to it.
test.each(['和平路481号', '和平路0号', '没有路36号', '新和平路36号', '36号', '和平路36号9'])(
  '%s is not found',
  async (keyword) => expect(await find(keyword)).toEqual([]),
);
