/*
 * Checks that both ways in which a parcel can name its lines are understood, and which lines are
 * then left to send.
 */
import { expect, test } from 'vitest';
import type { OfficeOrder } from './order';
import { linesToSend, parcelWith } from './sending';

const detail = [{ id: 1 }, { id: 2 }, { id: 3, goods_type: 'ecard' }];
/**
 * Parcel 7 is empty, so the search has to go on to parcel 8.
 */
const order = (inside: object, more: object = {}) =>
  ({
    sign: '',
    plugin_data: {},
    detail,
    detailExpress: [
      { id: 7, expressRelation: [] },
      { id: 8, expressRelation: [inside] },
    ],
    ...more,
  }) as unknown as OfficeOrder;
const weekly = {
  sign: 'weekly_buy',
  plugin_data: { extra: { weekly_buy: { express_list: [], now_express: { week_number: 2 } } } },
};

test.each([
  ['by the line', order({ orderDetail: { id: 1 } }), [2]],
  ['by its number', order({ order_detail_id: 1 }), [2]],
  ['that comes again', order({ order_detail_id: 1 }, weekly), [1, 2]],
])('the sent lines are read from a parcel %s', (_, sent, left) => {
  expect([1, 2].map((line) => parcelWith(sent, line)?.id)).toEqual([8, undefined]);
  expect(linesToSend(sent).map(({ id }) => id)).toEqual(left);
});
