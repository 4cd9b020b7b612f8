/*
 * Tests the two ways a goods description takes: from submitted JSON through the schema, and from
 * blocks to HTML.
 */
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { description, richText } from './description';

/**
 * Gives the cleaned blocks or else the first error message, so that a single `expect` covers both
 * outcomes.
 */
const read = (blocks: unknown) => {
  const { output, issues } = v.safeParse(description, JSON.stringify(blocks));
  return issues ? issues[0].message : output;
};

test('a description keeps the fields of each block’s type, and only pictures uploaded here', () => {
  const blocks = [
    { type: 'text', text: '第一行\n<b>第二行</b>', pic_url: 'x' },
    { type: 'line', height: 3 },
    { type: 'img', pic_url: '/images/mall/goods/a.png', height: 300 },
    { type: 'text', text: ' ' },
  ];
  expect(read(blocks)).toEqual([
    { type: 'text', text: '第一行\n<b>第二行</b>' },
    { type: 'line' },
    { type: 'img', pic_url: '/images/mall/goods/a.png' },
  ]);
  // One unusable picture refuses the whole description, whereas blank texts are just dropped.
  for (const pic_url of ['', 'https://elsewhere.example/a.png', '/images/../a.png', '/uploads/none.png'])
    expect(read([{ type: 'img', pic_url }])).toBe('商品描述里有图片无法使用，请重新上传');
});

test('texts are shown as they were typed, between pictures and dividers', () => {
  // The line break stays a plain character, which `pre-wrap` makes visible.
  expect(
    richText([
      { type: 'text', text: '甜 & 脆\n<img src=x>' },
      { type: 'line' },
      { type: 'img', pic_url: '/a".png' },
    ]),
  ).toBe('<p style="white-space: pre-wrap">甜 &amp; 脆\n&lt;img src=x></p><hr><img src="/a&quot;.png">');
});
