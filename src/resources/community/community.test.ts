/*
 * Checks how a server's nested row becomes a flat community with its distance as text.
 */
import { expect, test } from 'vitest';
import { toCommunity, type HousingRow } from './community';

test.each([
  [{ value: 0.35, unit: 'km' }, '350m'],
  [{ value: 1, unit: 'km' }, '1.0km'],
  [{ value: 2.46, unit: 'km' }, '2.5km'],
  [{ value: NaN, unit: 'km' }, undefined],
  [undefined, undefined],
])('a community at %j is %s away', (distance, text) => {
  // The id is a text here, and has to come out as the number 12.
  const row: HousingRow = {
    id: '12',
    housingName: '滨江花园',
    address: '和平路36号',
    geo: { content: { point: { x: 116.4, y: 39.9 } }, distance },
  };
  expect(toCommunity(row)).toMatchObject({ id: 12, longitude: 116.4, latitude: 39.9, distance: text });
});
