/*
 * Checks the path of form values in both directions. `checkForm` turns values, keyed by field
 * position, into error messages and picks the one to tell first; `valuesFrom` turns sent entries
 * back into values in the fields' own formats. Most cases go through `told`, which reduces a check
 * to that one message, so an empty text means that the form is valid.
 */
import { expect, test } from 'vitest';
import {
  checkForm,
  truncate,
  initialValues,
  valuesFrom,
  type FieldSettings,
  type FormItem,
} from './formField';

/**
 * Fields are required unless a row sets `is_required` to 0, which works because `data` is spread
 * last.
 */
const field = (id: string, title: string, data: FieldSettings = {}): FormItem => ({
  id,
  data: { title, is_required: 1, ...data },
});
/** The error message that the user sees for these fields and values. */
const told = (fields: [FormItem, unknown][], how = {}) => {
  const values = Object.fromEntries(fields.map(([, value], at) => [at, value]));
  const { faults, first } = checkForm(
    fields.map(([item]) => item),
    values,
    how,
  );
  // `first` is a position and may be 0, so it is compared with undefined, not tested for truth.
  return first === undefined ? '' : faults.get(first);
};

const date = {
  type: 'date',
  type_data: { date: { type: 'date', is_now: 1, start_at: '', end_at: '' } },
} as const;
const range = { fulldate: '', data: [], s: {} };
// Blank texts, `false` and undefined all become null before the check, but an empty list stays a
// list and is counted. Empty entries in a list don't count: `['', '/a.png']` is one picture,
// enough for a license, while `['/a.png', null]` is one of the two that a card needs. The last row
// has a title and is required, yet its `id` is no field kind, so it is skipped.
test.each<[string, FormItem, unknown, string]>([
  ['an empty text', field('text', '说明'), '', '请填写说明'],
  ['a short text', field('text', '说明', { min: 5 }), '四个字呀', '说明最少输入5个字符'],
  ['emoji count one each', field('text', '说明', { min: 2 }), '🎂🎈', ''],
  ['a text that may be empty', field('text', '说明', { min: 5, is_required: 0 }), '', ''],
  ['a line without text', field('input', '姓名'), { text: '' }, '请填写姓名'],
  ['a locked line', field('input', '姓名', { min: 9, is_disabled: 1 }), { text: '小满' }, ''],
  ['a switch that is off', field('switch', '投影仪'), false, '请选择投影仪'],
  ['too few choices', field('select', '用途', { min: '2' }), ['聚会'], '用途最少选择2项'],
  ['too many choices', field('select', '用途', { max: 1 }), ['聚会', '讲座'], '用途最多选择1项'],
  ['no choice', field('select', '用途'), [], '请选择用途'],
  ['a licence', field('uimage', '执照', { type: 'license' }), ['', '/a.png'], ''],
  ["a picture for an order's form", { ...field('uimage', '凭证'), id: 'img_upload' }, ['/a.png'], ''],
  ['one side of a document', field('uimage', '证件', { type: 'card' }), ['/a.png', null], '请将证件填写完整'],
  [
    'more pictures than asked for',
    field('uimage', '照片', { type: 'ordinary', max_num: 1 }),
    ['a', 'b'],
    '照片最多上传1张',
  ],
  ['no video', field('uvideo', '视频'), [], '请选择视频'],
  ['a day from now on', field('menu', '日期', date), { type: 'date', alone_at: '2026-12-24' }, ''],
  ['half a range', field('menu', '日期', date), { type: 'date', begin_at: '2026-12-24' }, '请将日期填写完整'],
  [
    'half a booking',
    field('calendar', '日期'),
    { ...range, before: '2026-12-24', after: '' },
    '请将日期填写完整',
  ],
  ['an agreement', field('agreement', '使用须知'), { is_check: false }, '请阅读并勾选使用须知'],
  ['a phone number', field('phone', '手机号'), undefined, '请填写手机号'],
  ['half a person', field('number-in', '人数', { min: 1, max: 9 }), '1.5', '人数须为整数'],
  ['too many people', field('number-in', '人数', { min: 1, max: 9 }), 10, '人数不能大于9'],
  ['something that only shows', { id: 'image-text', data: { title: '须知', is_required: 1 } }, undefined, ''],
])('%s', (_, item, value, text) => expect(told([[item, value]])).toBe(text));

test('the user is told one of several errors, and all are marked', () => {
  const [choice, text] = [field('select', '用途'), field('text', '说明')];
  // The blank text is a fault that isn't minor, so it settles `first` at once; the empty choice is
  // minor and can't replace it.
  expect(
    told([
      [text, ''],
      [choice, []],
    ]),
  ).toBe('请填写说明');
  // After a minor error the next one is told.
  expect(
    told([
      [choice, []],
      [text, ''],
    ]),
  ).toBe('请填写说明');
  // Without `firstErrorWins`, `first` is never final: each later fault overwrites it, so position
  // 1 is told.
  expect(
    told(
      [
        [text, ''],
        [choice, []],
      ],
      { firstErrorWins: false },
    ),
  ).toBe('请选择用途');
  expect(checkForm([text, choice], {}).faults.size).toBe(2);
  expect(told([[field('text', '说明', { key: 'why' }), '']], { hidden: new Set(['why']) })).toBe('');
});

test('default values are filled in, and texts are cut to their maximum length', () => {
  // Only 蓝 has a `value`, so it alone is preselected: as a plain label for the radio, in a list
  // for the select.
  const list = [{ label: '红' }, { label: '蓝', value: 1 }];
  const items = [
    field('input', '姓名', { default: '小满', mode: 1, allow: ['number'] }),
    field('radio', '颜色', { list }),
    field('select', '颜色', { list }),
  ];
  expect(initialValues(items)).toEqual({
    0: { text: '小满', type: 1, allow: ['number'] },
    1: '蓝',
    2: ['蓝'],
  });
  // The emoji takes two UTF-16 units, so a plain `slice(0, 3)` would cut it in half.
  expect(truncate('生日🎂快乐', 3)).toBe('生日🎂');
});

test('sent values are converted to the formats of their fields', () => {
  // The calendar has no `is_now`, `start_at` or `end_at`, so its result doesn't change with the
  // current date that `readField` uses.
  const items = [
    field('input', '姓名', { max: 2 }),
    field('input', '姓名'),
    field('radio', '颜色', { list: [{ label: '红' }] }),
    field('calendar', '日期', { is_alone: 0, key: 'days' }),
    field('agreement', '须知', { content: '请爱护公物' }),
  ];
  const say = (key: string, label: string, value: unknown) => ({ key, label, value });
  // The first 姓名 field uses up the only matching entry, so position 1 gets no value at all. 绿
  // isn't offered and becomes null. The 99 sent days are ignored and listed anew from `before` and
  // `after`, and the agreement's content comes from the settings, not from the sender.
  expect(
    valuesFrom(items, [
      say('input', '姓名', { text: '林晓梅' }),
      say('text', '别的', 'x'),
      say('radio', '颜色', '绿'),
      say('calendar', '日期', { before: '2026-12-31', after: '2027-01-01', data: Array(99), s: {} }),
      say('agreement', '须知', { is_check: true, content: '别的' }),
    ]),
  ).toEqual({
    0: { text: '林晓', type: undefined },
    2: null,
    3: {
      fulldate: '',
      before: '2026-12-31',
      after: '2027-01-01',
      data: ['2026-12-31', '2027-01-01'],
      s: { key: 'days', is_alone: 0, has_kuatian: undefined },
    },
    4: { is_check: true, title: '须知', content: '请爱护公物', title_color: undefined },
  });
});
