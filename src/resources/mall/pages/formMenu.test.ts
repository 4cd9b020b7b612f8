/*
 * Checks that `readMenu` accepts a sent menu value only if the menu's settings offer it, and gives
 * null otherwise. The helpers build settings for each type of menu and the values that go with
 * them; the big table pairs the two. An accepted value must come back equal to what was sent, so
 * the sent objects carry the full set of properties. The last test covers `menuChoices` and
 * `menuPath`, which are used in that order.
 */
import { expect, test } from 'vitest';
import type { FieldSettings, MenuData, MenuValue } from './formField';
import { menuChoices, menuPath, readMenu } from './formMenu';

const today = '2026-03-05';
/**
 * The type is also the key in `type_data` under which the options lie, so both are set from one
 * argument.
 */
const menu = (type: string, data: Required<MenuData>[keyof MenuData]): FieldSettings => ({
  type,
  type_data: { [type]: data },
});

/**
 * The branches differ in depth: 床 leads to three or two levels, 沙发 is complete by itself. A choice
 * is complete when its last option has no `child`, so "床 - 木床" is refused.
 */
const furniture = menu('basic', [
  { label: '床', child: [{ label: '木床', child: [{ label: '双人' }] }, { label: '折叠床' }] },
  { label: '沙发' },
]);
const regions = menu('address', [
  { id: 11, name: '北京市', level: 'province', list: [{ id: 1101, name: '东城区', level: 'city' }] },
]);
const provinces = menu('address', [{ id: 11, name: '北京市', level: 'province' }]);
const stores = menu('store', [
  { label: '南门店', value: 1 },
  { label: '北门店', value: 2 },
]);
/**
 * 10:15 isn't a whole number of 30-minute steps after 09:00, so the last period is the shorter
 * "10:00 - 10:15".
 */
const times = menu('time', { show_type: '', limit_time: 30, start_list: [{ time: ['09:00', '10:15'] }] });
const date = (type: 'date' | 'month' | 'year', more = {}) =>
  menu('date', { type, is_now: 1, start_at: '', end_at: '2026-12-31', ...more });
const alone = { show_type: 'alone' };

/**
 * `text` and the ids must agree: 1201 is refused although the words name an offered city.
 */
const region = (province_id: unknown, city_id: unknown, text: string) => ({
  type: 'address',
  province_id,
  city_id,
  district_id: '',
  text,
});
const time = { type: 'time', begin_time: '', end_time: '' };
const days = { type: 'date', begin_at: '', end_at: '', alone_at: '' };

// Comparing texts with the bounds wouldn't be enough: "2026-03-5" sorts after "2026-03-05", and
// "2026-03" sorts before it although the current month is allowed. Menus without `type_data` set
// no bounds, so even a day in 1986 is accepted.
test.each<[string, FieldSettings, said: object, offered: boolean]>([
  ['three levels', furniture, { type: 'basic', text: '床 - 木床 - 双人' }, true],
  ['two of three', furniture, { type: 'basic', text: '床 - 折叠床' }, true],
  ['one of three', furniture, { type: 'basic', text: '沙发' }, true],
  ['half a choice', furniture, { type: 'basic', text: '床 - 木床' }, false],
  ['a city', regions, region(11, 1101, '北京市 - 东城区'), true],
  ['a city elsewhere', regions, region(11, 1201, '北京市 - 东城区'), false],
  ['a province', provinces, region(11, '', '北京市'), true],
  ['a store', stores, { type: 'store', text: '北门店', store_id: 2 }, true],
  ['the name of another store', stores, { type: 'store', text: '北门店', store_id: 1 }, false],
  ['a time', times, { ...time, text: '10:00 - 10:15', alone_time: '10:00 - 10:15' }, true],
  ['a time at night', times, { ...time, text: '23:00 - 23:30', alone_time: '23:00 - 23:30' }, false],
  ['today', date('date', alone), { ...days, alone_at: today }, true],
  ['yesterday', date('date', alone), { ...days, alone_at: '2026-03-04' }, false],
  ['a day of another spelling', date('date', alone), { ...days, alone_at: '2026-03-5' }, false],
  ['a day that no month has', date('date', alone), { ...days, alone_at: '2026-04-31' }, false],
  ['this month', date('month', alone), { ...days, alone_at: '2026-03' }, true],
  ['next year', date('year', alone), { ...days, alone_at: '2027' }, false],
  ['some days', date('date'), { ...days, begin_at: '2026-03-05', end_at: '2026-04-01' }, true],
  ['some days backwards', date('date'), { ...days, begin_at: '2026-04-01', end_at: today }, false],
  ['no last day', date('date'), { ...days, begin_at: '2026-04-01' }, false],
  ['no text', date('date', alone), { ...days, alone_at: [today] }, false],
  ['a time where none are named', { type: 'time' }, { ...time, text: '09:30', alone_time: '09:30' }, true],
  ['a day where none are named', { type: 'date' }, { ...days, alone_at: '1986-05-04' }, true],
  ['nothing', furniture, {}, false],
  ['nothing where nothing is offered', menu('basic', []), {}, false],
])('the value of a menu: %s', (_, data, said, offered) =>
  expect(readMenu(data, said as MenuValue, today)).toEqual(offered ? said : null),
);

test('a store is found even if its id was converted to a text', () => {
  const said = { type: 'store', text: '北门店', store_id: 2 };
  // The result holds the menu's own number 2, not the sent text "2"; `toEqual` tells them apart.
  expect(readMenu(stores, { ...said, store_id: '2' }, today)).toEqual(said);
});

test('if an option has no children, the next columns are empty', () => {
  const choices = menuChoices(furniture);
  const path = menuPath(choices, { type: 'basic', text: '沙发' });
  // The deepest branch has three levels, so there are three columns even for 沙发.
  expect(path!.map(({ value }) => value)).toEqual(['沙发', '', '']);
});
