/*
 * Runs small forms through the rules and checks which fields end up hidden and which values
 * remain. Values are stored by a field's position in the list, while rules and the set of hidden
 * fields use its key. The menu tests look at the same result indirectly: a field that is hidden at
 * first appears only if the condition is met. The last test adds the computed price, which is
 * worked out after the rules have run.
 */
import { expect, test } from 'vitest';
import { evaluateForm, runRules, type FormRule } from './formRules';
import type { FormItem } from './formField';

const list = ['甲', '乙', '丙'].map((label) => ({ label }));
/**
 * `id` is the kind of field, which decides how a condition compares its value; it needn't be
 * unique.
 */
const item = (id: string, key: string, more = {}): FormItem => ({
  id,
  data: { title: key, key, list, ...more },
});
const rule = (k: string, v: unknown, ...after: [string, unknown][]): FormRule => ({
  rule_begin: [{ k, v }],
  rule_after: after.map(([k, v]) => ({ k, v })),
});

const kind = item('radio', 'kind');
const colours = item('select', 'colours');
/**
 * `has_show` 0 hides it from the start, so "note" is in the expected hidden keys unless a rule
 * shows it.
 */
const note = item('text', 'note', { has_show: 0 });
const items = [kind, colours, note];

// In the case with a later rule, the first round selects "丙", and only the second round finds it
// and shows "note". Where two rules undo each other, one round takes "kind" from "甲" to "乙" and
// back, so nothing has changed at its end.
test.each<[string, FormRule[], Record<number, unknown>, string, Record<number, unknown>]>([
  ['a choice shows a field', [rule('kind', ['甲'], ['note', -1])], { 0: '甲' }, '', { 0: '甲' }],
  ['another choice doesn’t', [rule('kind', ['甲'], ['note', -1])], { 0: '乙' }, 'note', { 0: '乙' }],
  [
    'a hidden field is cleared',
    [rule('kind', ['甲'], ['colours', -2])],
    { 0: '甲', 1: ['甲'] },
    'colours,note',
    { 0: '甲' },
  ],
  [
    'a field that was hidden at first stays shown',
    [rule('kind', ['甲'], ['note', -1], ['note', -2])],
    { 0: '甲' },
    '',
    { 0: '甲' },
  ],
  [
    'an option is chosen beside the others',
    [rule('kind', ['甲'], ['colours', '丙'])],
    { 0: '甲', 1: ['甲'] },
    'note',
    { 0: '甲', 1: ['甲', '丙'] },
  ],
  [
    'a rule sees the choice of a later one',
    [rule('colours', ['丙'], ['note', -1]), rule('kind', ['甲'], ['colours', '丙'])],
    { 0: '甲' },
    '',
    { 0: '甲', 1: ['丙'] },
  ],
  [
    'rules that undo each other don’t loop forever',
    [rule('kind', ['甲'], ['kind', '乙']), rule('kind', ['乙'], ['kind', '甲'])],
    { 0: '甲' },
    'note',
    { 0: '甲' },
  ],
  ['a text never triggers a rule', [rule('note', '有', ['colours', -2])], { 2: '有' }, 'note', { 2: '有' }],
])('%s', (_, rules, given, hidden, values) => {
  const after = runRules(items, rules, given);
  // A set keeps the order of insertion, so the keys are sorted before they are compared.
  expect([...after.hidden].sort().join()).toBe(hidden);
  expect(after.values).toEqual(values);
});

const menu = (value: object, v: unknown) =>
  runRules([item('menu', 'menu'), note], [rule('menu', v, ['note', -1])], { 0: value }).hidden.size === 0;
// Times are compared as texts, which works because hours have two digits: "10:30" is after
// "10:00", so that period doesn't fit.
test.each<[string, object, unknown, boolean]>([
  ['a day', { type: 'date', alone_at: '2026-12-24' }, '2026-12-24', true],
  ['a range around it', { type: 'date', begin_at: '2026-12-20', end_at: '2026-12-24' }, '2026-12-24', true],
  ['a range before it', { type: 'date', begin_at: '2026-12-20', end_at: '2026-12-23' }, '2026-12-24', false],
  ['a region', { type: 'address', text: '北京市 - 东城区' }, ['北京市 ', '东城区'], true],
  ['a time', { type: 'time', alone_time: '09:30' }, '09:30', true],
  ['a time between two', { type: 'time', alone_time: '09:30 - 10:00' }, ['09:00', '10:00'], true],
  ['a time that is too long', { type: 'time', alone_time: '09:30 - 10:30' }, ['09:00', '10:00'], false],
  ['a store', { type: 'store', store_id: 3 }, ['3'], true],
])('%s meets a rule’s condition', (_, value, v, met) => expect(menu(value, v)).toBe(met));

test('a hidden number counts as 0 in the price', () => {
  const number = (key: string, more = {}) => item('number-in', key, { is_required: 1, ...more });
  const parts = ['price', '+', 'people', '*', '10', '+', 'dogs', '*', '5'];
  // A number such as "10" gets neither `key` nor `value`, so the formula reads it from its label.
  const eval_list = parts.map((label) => ({
    type: /\w/.test(label) ? 'value' : 'operation',
    label,
    ...(/[a-z]/.test(label) && { key: label }),
  }));
  // The computed field comes last, since a formula only sees numbers of fields before it.
  const fields = [number('people'), number('dogs', { has_show: 0 }), item('calc', 'sum', { eval_list })];
  // The user had typed the number of dogs before the field was hidden.
  expect(evaluateForm(fields, [], { 0: 3, 1: 2 }, 100).result).toBe('130.00');
});
