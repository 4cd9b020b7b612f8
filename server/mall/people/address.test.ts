/*
 * Saves, lists and deletes addresses through the mall's requests, and reads with `addressOf` what
 * an order would get. Each test starts with a user of its own, held in `me`, which the helpers
 * read at the time of the call; a test that assigns another person to `me` thereby redirects them.
 * Most expectations rest on the order of the list: the default address first, then the newest.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { addressOf } from './address';
import { person } from '../../../tests/person';
import { mergeAccounts } from '../../base/accountRecords';
import { openDatabase } from '../../base/database';
import { communities } from '../../town/places';
import {
  destroyShippingAddress,
  saveShippingAddress,
  setDefaultShippingAddress,
  shippingAddress,
  shippingAddresses,
  type ShippingAddress,
} from '@/resources/mall/people/address';

beforeAll(openDatabase);

let phones = 0;
let me: ReturnType<typeof person>;
// The numbers run from 13600000001 upwards, so no test finds addresses of an earlier one, and the
// first address that it saves becomes the default.
beforeEach(() => void (me = person(`136${String(++phones).padStart(8, '0')}`)));

/**
 * An address typed by hand: `detail` has all of it below the county. The server goes by
 * `district_id` alone and finds the province and the city itself.
 */
const plain = {
  name: '林晓梅',
  mobile: '13812345678',
  province_id: 11,
  city_id: 1101,
  district_id: 110105,
  type: 0 as const,
  detail: '建国路88号3号楼1102',
  location: '',
  latitude: null,
  longitude: null,
};
/**
 * An address chosen on the map, with the position of a known housing estate; `detail` is only the
 * door. The county stays that of `plain`, wherever the estate is.
 */
const located = (housing: string) => {
  const { latitude, longitude } = communities.find(({ housingName }) => housingName === housing)!;
  return { ...plain, type: 1 as const, detail: '1102室', location: housing, latitude, longitude };
};
/**
 * A refusal arrives as a string, so the id is then undefined.
 */
const save = async (form: object) =>
  (await me.askMall(saveShippingAddress, form as typeof plain)).id as number;
const book = (type: 0 | 1) => me.askMall(shippingAddresses, { type, page: 1 });
/**
 * Lists every address marked as default, so that a second one or a missing one shows up.
 */
const defaults = async () =>
  ids((await book(0)).list.filter(({ is_default }: ShippingAddress) => is_default));
const ids = (list: { id: number }[]) => list.map(({ id }) => id);

test('the full address has the region, the place and the door', async () => {
  await save(plain);
  expect(addressOf(me.id, 0)!.address).toBe('北京市朝阳区建国路88号3号楼1102');
  const id = await save(located('滨江花园'));
  // Between a place from the map and the door there is a space; typed text follows the region
  // directly.
  expect(addressOf(me.id, id)!.address).toBe('北京市朝阳区滨江花园 1102室');
});

test('there is one default as long as there is an address', async () => {
  const [first, second, third] = [await save(plain), await save(plain), await save(plain)];
  expect(addressOf(me.id, 0)!.id).toBe(first);
  await me.askMall(setDefaultShippingAddress, { id: second });
  expect(await defaults()).toEqual([second]);
  await me.askMall(destroyShippingAddress, { id: second });
  // The newest of the remaining addresses takes over: the third, not the first.
  expect(addressOf(me.id, 0)!.id).toBe(third);
});

test('when two accounts become one, one default address remains', async () => {
  const other = me;
  const home = await save(plain);
  me = person('13688888888');
  for (const address of [plain, plain]) await save(address);
  // The first argument is the account that is dissolved. Both accounts have a default here, and
  // the one of `other` has to win.
  mergeAccounts(me.id, other.id);
  me = other;
  expect([await defaults(), (await book(0)).list.length]).toEqual([[home], 3]);
});

test('for delivery by a rider, addresses out of range are listed apart', async () => {
  const [near, far] = [await save(located('滨江花园')), await save(located('江南新城'))];
  const any = await save(plain);
  const { list, notInPointList } = await book(1);
  // `any` was typed by hand and has no position, so it counts as out of range. It precedes `far`
  // because it is newer.
  expect([ids(list), ids(notInPointList)]).toEqual([[near], [any, far]]);
  expect(ids((await book(0)).list)).toEqual([near, any, far]);
});

test('an address whose answer was lost is stored once', async () => {
  const form = { ...plain, key: `lost by ${me.id}` };
  // The second request repeats the `key` of the first and gets the same id. With the user's id in
  // it, the key is this user's own.
  expect(await save(form)).toBe(await save(form));
  expect((await book(0)).list).toHaveLength(1);
});

// Each case spoils one part of a valid form: a door of blanks only, the code of a city instead of
// a county, a place whose coordinates are null, and a number of seven digits.
test.each<[string, object, string]>([
  ['no door', { detail: ' ' }, '请输入详细地址和门牌号'],
  ['no region', { district_id: 1101 }, '请选择所在地区'],
  ['a rider without a place', { type: 1, location: '滨江花园' }, '请在地图上选择定位地址'],
  ['half a number', { mobile: '1381234' }, '请输入正确的联系电话'],
])('%s is refused', async (_, wrong, why) => {
  expect(await me.askMall(saveShippingAddress, { ...plain, ...wrong })).toBe(why);
});

test('other users’ addresses can’t be read or changed', async () => {
  const id = await save(plain);
  const other = person('13699999999');
  for (const call of [shippingAddress, setDefaultShippingAddress, destroyShippingAddress])
    expect(await other.askMall(call, { id })).toBe('地址不存在');
  // An `id` in the form means a change, so this would otherwise overwrite another user's address.
  expect(await other.askMall(saveShippingAddress, { ...plain, id })).toBe('地址不存在');
  expect(addressOf(me.id, id)).toBeTruthy();
});
