/*
 * Checks the countdown text of a prize draw and the choice of its main button's text, each against
 * a table of cases.
 */
import { expect, test } from 'vitest';
import { drawStep, drawTime, type DrawTold, type EntryStatus } from './lotteryDraw';
import { HOUR } from '../../base/time';

// 25.5 hours lose their half hour, as minutes only appear when days and hours are both 0; negative
// time counts as 0.
test.each([
  [24 * HOUR, '1天0小时'],
  [25.5 * HOUR, '1天1小时'],
  [HOUR - 1000, '59分59秒'],
  [5000, '0分5秒'],
  [-1000, '0分0秒'],
])('%i remaining milliseconds are shown as %s', (left, text) => {
  expect(drawTime(left)).toBe(text);
});

// The first two cases fix the order of the checks: "not started" beats "drawn", which beats
// "closed".
test.each<[new_status: 1 | 2, type: 0 | 1, status: 0 | 1, entry: EntryStatus | null, text: string]>([
  [2, 1, 0, 3, '尚未开始'],
  [1, 1, 0, null, '已开奖'],
  [1, 0, 0, 0, '已关闭'],
  [1, 0, 1, null, '立即抽奖'],
  [1, 0, 1, 0, '邀请好友提高中奖率'],
  [1, 0, 1, 1, '邀请好友提高中奖率'],
  [1, 0, 1, 2, '已结束'],
])('begun %i, drawn %i, open %i, with the entry %s: %s', (new_status, type, status, entry, text) => {
  const told = { new_status, lottery: { type, status }, user_log: entry === null ? null : { status: entry } };
  expect(drawStep(told as DrawTold)[0]).toBe(text);
});
