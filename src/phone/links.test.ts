/*
 * Checks with tables of inputs and expected results how texts become phone numbers to dial, places
 * become map links, and shared links become pages of the app.
 */
import { expect, test } from 'vitest';
import { dialable } from './call';
import { linkedPage } from './links';
import { mapLink } from './maps';

// The extension after the second hyphen is split off by a comma, while masked numbers and other
// text give undefined.
test.each([
  ['13800000001', '13800000001'],
  ['+86 138 0000 0001', '+8613800000001'],
  ['客服：400-123-4567', '400-123-4567'],
  ['010-12345678-123', '010-12345678,123'],
  [13800000001, '13800000001'],
  ['138****0001', undefined],
  ['javascript:alert(1)', undefined],
  ['', undefined],
  [null, undefined],
])('the number to dial in %j is %s', (text, number) => expect(dialable(text)).toBe(number));

// The first place is shifted from wgs84 to gcj02, the second lies outside China and stays as it
// is, and 0,0 counts as no position, which leaves a search for the address.
test.each([
  [
    { latitude: '39.915', longitude: '116.404', name: '滨江 公园' },
    'geo:39.916404,116.410244?q=39.916404,116.410244(',
    'maps:?ll=39.916404,116.410244&q=',
  ],
  [
    { latitude: 48.85837, longitude: 2.294481, name: '滨江 公园' },
    'geo:48.85837,2.294481?q=48.85837,2.294481(',
    'maps:?ll=48.85837,2.294481&q=',
  ],
  [{ latitude: '0', longitude: '0', address: '滨江 公园' }, 'geo:0,0?q=', 'maps:?q='],
])('the map opens %j', (place, android, ios) => {
  const label = encodeURIComponent('滨江 公园');
  // Only Android links with a position end in a bracket, so it is cut off to let one comparison
  // fit all rows.
  expect(mapLink(place, false).replace(/\)$/, '')).toBe(android + label);
  expect(mapLink(place, true)).toBe(ios + label);
});

test.each([
  ['http://127.0.0.1/#/pages/goods/goods?id=12', '/pages/goods/goods?id=12'],
  ['http://127.0.0.1/?from=chat#/pages/goods/goods?id=12', '/pages/goods/goods?id=12'],
  ['http://127.0.0.1/#/pages/my/my，快来看看', '/pages/my/my'],
  ['http://127.0.0.1/#/', '/pages/index/index'],
  ['http://127.0.0.1/#/。', '/pages/index/index'],
  ['http://127.0.0.1/', ''],
  ['http://127.0.0.1/service/chat#/pages/goods/goods', undefined],
  ['http://127.0.0.1.example.com/#/pages/goods/goods', undefined],
  ['https://127.0.0.1/#/pages/goods/goods', undefined],
  ['com.vorn.residents://127.0.0.1/#/pages/goods/goods', undefined],
])('the link %s opens %j', (link, page) => expect(linkedPage(link)).toBe(page));
