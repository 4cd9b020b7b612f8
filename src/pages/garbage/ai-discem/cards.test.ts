/*
 * Passes `getAi` items as a page's address describes them, and compares the resulting cards.
 */
import { expect, test } from 'vitest';
import { getAi, isshow } from './cards';

/**
 * Taken by position: reordering `isshow` would break these names.
 */
const [recyclable, other, harmful] = isshow;

// `toMatchObject` ignores the picture and heading, but compares `arrdata` in full, which tells
// added tips from replaced ones.
test.each([
  ['a hot search', { lajiType: '有害', text: 'null' }, harmful!.text, harmful!.arrdata],
  [
    'a photo',
    { lajiType: '（其他）', text: '先沥干', type: 'string' },
    other!.text,
    [...other!.arrdata, '先沥干'],
  ],
  ['a name', { lajiType: '（可回收）', text: '["甲","乙"]', type: 'object' }, recyclable!.text, ['甲', '乙']],
  [
    'a broken list',
    { lajiType: '（可回收）', text: '["甲"', type: 'object' },
    recyclable!.text,
    recyclable!.arrdata,
  ],
])('the guidance for %s', (_, asked, text, arrdata) => expect(getAi(asked)).toMatchObject({ text, arrdata }));

// Here tips go into the heading: a list is joined without separators, and `arrdata` stays empty.
test.each([
  ['咨询指导员', 'string', '咨询指导员'],
  ['["甲。","乙。"]', 'object', '甲。乙。'],
  ['null', undefined, ''],
])('an unknown item, with %s', (text, type, gitudetext) =>
  expect(getAi({ lajiType: '（暂时无法辨别）', text, type })).toEqual({
    text: '暂时无法辨别',
    picture: other!.picture,
    gitudetext,
    arrdata: [],
  }),
);
