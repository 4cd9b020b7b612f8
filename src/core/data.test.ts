/*
 * Checks that lists of `useList` keep their rows and find their end with servers that cut pages in
 * different ways. Fake servers slice numbered rows, and their recorded calls tell how many
 * questions a list asked, and how large. The lists have `renew: false`, so no page has to come to
 * the front: the tests call `refresh` and `more` themselves. Some start a request without awaiting
 * it and then change something. That works because `refresh` and `more` call `load` before their
 * first `await`, so the answer stems from before the change.
 */
import { expect, test, vi } from 'vitest';
import { useList } from './data';
import { trigger } from './events';

/**
 * Ids start at 0, which `rowId` takes for a missing id: that row is identified by its position
 * instead.
 */
const numbers = (count: number) => Array.from({ length: count }, (_, id) => ({ id }));
const ids = (rows: { id: number }[]) => rows.map(({ id }) => id);

/** Answers pages of these rows, as the own server does. */
const server = (rows: () => { id: number }[]) =>
  vi.fn(async (page: number, size: number) => ({
    list: rows().slice((page - 1) * size, page * size),
    lastPage: Math.ceil(rows().length / size),
  }));

test('a list renews all that it shows with one question, and goes on from there', async () => {
  let rows = numbers(7);
  const load = server(() => rows);
  // The wrapper must declare both parameters: `refresh` reads `load.length`, and asks for several
  // pages at once only if it is above 1.
  const list = useList((page, size) => load(page, size), { renew: false, size: 2 });
  await list.refresh();
  await list.more();
  expect(ids(list.rows)).toEqual([0, 1, 2, 3]);

  rows = [{ id: 9 }, ...rows];
  load.mockClear();
  await list.refresh();
  // Two loaded pages of 2 rows become one question for 4. The `lastPage` in the answer to `more`
  // had shown that the server takes any size.
  expect(load.mock.calls).toEqual([[1, 4]]);
  expect(ids(list.rows)).toEqual([9, 0, 1, 2]);
  // Counting goes on in pages of 2: page 3 holds ids 3 and 4, and page 4 of 4 ends the list.
  await list.more();
  await list.more();
  expect(ids(list.rows)).toEqual([9, 0, 1, 2, 3, 4, 5, 6]);
  expect(list.ended).toBe(true);
});

test('a very long list renews what it has with few questions, none for more than a server hands out', async () => {
  const load = server(() => numbers(2000));
  const list = useList((page, size) => load(page, size), { renew: false, size: 300 });
  // The first page comes by `refresh`, the other three by `more`.
  for (let page = 0; page < 4; page++) await (page ? list.more() : list.refresh());
  load.mockClear();
  await list.refresh();
  // Of 300 rows each, 3 pages fit into the maximum of 1000. So 4 pages need 2 questions, and both
  // ask for 2 pages, as the server counts in pages of the requested size.
  expect(load.mock.calls).toEqual([
    [1, 600],
    [2, 600],
  ]);
  expect(list.rows).toHaveLength(1200);
  while (!list.ended) await list.more();
  expect(ids(list.rows)).toEqual(ids(numbers(2000)));
  expect(list.ended).toBe(true);
});

test('a list whose server has pages of its own size renews them side by side, and an empty one is its end', async () => {
  for (const pagination of [undefined, { pageSize: 2 }, { page_count: 3 }]) {
    // Without `lastPage` in the answer, the list takes it that the server ignores the requested
    // size.
    const load = vi.fn(async (page: number, _size: number) => ({
      list: numbers(6).slice((page - 1) * 2, page * 2),
      pagination,
    }));
    const list = useList((page, size) => load(page, size), { renew: false });
    for (let page = 0; page < 3; page++) await (page ? list.more() : list.refresh());
    load.mockClear();
    await list.refresh();
    expect(load.mock.calls.map(([page]) => page)).toEqual([1, 2, 3]);
    expect(ids(list.rows)).toEqual([0, 1, 2, 3, 4, 5]);
    while (!list.ended) await list.more();
    // With `page_count` the third page is known to be the last. Otherwise it is a full page, and a
    // fourth, empty one has to tell the end.
    expect(load).toHaveBeenCalledTimes(pagination?.page_count ? 3 : 4);
  }
});

/** Answers pages of so many rows, whatever is asked for; after the end comes an empty one, or the last once more. */
const mallServer = <T>(rows: T[], pageSize: number, { told = {}, repeats = false } = {}) =>
  vi.fn(async (page: number, _size: number) => {
    // With 5 rows in pages of 2, page 4 becomes page 3 again, which holds the last row.
    const at = repeats ? Math.min(page, Math.ceil(rows.length / pageSize)) : page;
    return { list: rows.slice((at - 1) * pageSize, at * pageSize), pagination: told };
  });
/**
 * Without ids, the position alone keeps these rows apart, so they mustn't be dropped as
 * duplicates.
 */
const alike = (count: number) => Array.from({ length: count }, () => ({ words: '签到' }));

// The numbers at the end of each case are the rows and the questions until the list has ended,
// including the question that brings an empty or repeated page.
test.each([
  ['a short page', mallServer(numbers(5), 2, { told: { pageSize: 2 } }), 5, 3],
  [
    'a short page that isn’t the last',
    mallServer(numbers(5), 2, { told: { pageSize: 3, page_count: 3 } }),
    5,
    3,
  ],
  ['a full page, and an empty one', mallServer(numbers(4), 2, { told: { pageSize: 2 } }), 4, 3],
  ['the last page once more', mallServer(numbers(5), 2, { repeats: true }), 5, 4],
  ['all rows for every page', mallServer(numbers(5), 5, { repeats: true }), 5, 2],
  ['the same without ids', mallServer([{ day: 1 }, { day: 2 }, { day: 3 }], 2, { repeats: true }), 3, 3],
  ['rows that are alike', mallServer(alike(5), 3), 5, 3],
  [
    'empty ids',
    mallServer(
      ['', null, 0, 0, ''].map((id) => ({ id })),
      5,
    ),
    5,
    2,
  ],
])('a list ends with %s, and has all rows, also when it renews', async (_, load, rows, questions) => {
  const list = useList<object>((page, size) => load(page, size), { renew: false });
  await list.refresh();
  // More calls than any case needs: once the list has ended, `more` returns without a question.
  for (let more = 0; more < 9; more++) await list.more();
  expect([list.rows.length, load.mock.calls.length, list.ended]).toEqual([rows, questions, true]);
  await list.refresh();
  // The final empty or repeated page counts as loaded too, so renewing takes as many questions
  // again.
  expect([list.rows.length, load.mock.calls.length, list.ended]).toEqual([rows, questions * 2, true]);
});

test('a page of groups can be a full one with few of them', async () => {
  const load = mallServer(numbers(4), 2, { told: { pageSize: 10 } });
  // Without `grouped`, the first 2 rows would be fewer than the `pageSize` of 10, and end the
  // list.
  const list = useList((page) => load(page, 0), { renew: false, grouped: true });
  await list.refresh();
  while (!list.ended) await list.more();
  expect(list.rows).toHaveLength(4);
});

test('a server that hands out fewer rows than it is asked for loses none when the list renews', async () => {
  const all = server(() => numbers(35));
  const load = vi.fn((page: number, size: number) => all(page, Math.min(size, 10)));
  const list = useList((page, size) => load(page, size), { renew: false });
  await list.refresh();
  await list.more();
  await list.more();
  // The one question for 30 rows brings 10, so the list starts over page by page. It remembers
  // this: the second renewal doesn't try a large question again.
  for (const questions of [
    [30, 10, 10, 10],
    [10, 10, 10],
  ]) {
    load.mockClear();
    await list.refresh();
    expect(load.mock.calls.map(([, size]) => size)).toEqual(questions);
    expect(ids(list.rows)).toEqual(ids(numbers(30)));
  }
  await list.more();
  expect([ids(list.rows), list.ended]).toEqual([ids(numbers(35)), true]);
});

test('a server that hands out as many rows as it likes loses none when the list renews', async () => {
  const load = vi.fn(async (page: number, _size: number) => ({
    list: numbers(70).slice((page - 1) * 20, page * 20),
    lastPage: 4,
  }));
  const list = useList((page, size) => load(page, size), { renew: false });
  await list.refresh();
  await list.more();
  // Asking for 2 pages at once means 20 rows, and 20 come, so the size looks right. But 40 were
  // shown before, and this shortfall makes the list ask page by page.
  await list.refresh();
  expect(ids(list.rows)).toEqual(ids(numbers(40)));
  while (!list.ended) await list.more();
  expect(ids(list.rows)).toEqual(ids(numbers(70)));
});

test('a page that comes twice, since it was asked for before the list had any, isn’t its end', async () => {
  const load = mallServer(numbers(6), 2);
  const list = useList((page, size) => load(page, size), { renew: false });
  const renewed = list.restartFrom([{ id: 0 }, { id: 1 }]);
  // The renewal has already asked by now, so this answer goes to the first `more`, which also asks
  // for page 1. It arrives when that page is loaded, and is ignored rather than taken for a
  // repeated last page.
  load.mockImplementationOnce(async () => {
    await renewed;
    return { list: numbers(2), pagination: {} };
  });
  await list.more();
  await list.more();
  expect(ids(list.rows)).toEqual([0, 1, 2, 3]);
});

test('the next page can come while the list renews, and a row that has moved stands once', async () => {
  let rows = numbers(6);
  const load = server(() => rows);
  const list = useList((page, size) => load(page, size), { renew: false, size: 2 });
  await list.refresh();
  const renewed = list.refresh();
  // The row objects stay the same. `refresh` compares them by identity, and would start over if
  // row 1 were a copy. Page 2 now starts with row 1, which is already shown.
  rows = [{ id: 9 }, ...rows];
  await Promise.all([list.more(), renewed]);
  expect(ids(list.rows)).toEqual([0, 1, 2]);
});

test('a renewal that fails leaves what is shown, and a restart forgets what was asked', async () => {
  const load = server(() => numbers(2));
  const list = useList((page, size) => load(page, size), { renew: false });
  await list.refresh();
  load.mockRejectedValueOnce(new Error('down'));
  await list.refresh();
  expect([list.state, list.rows.length]).toEqual(['ready', 2]);

  const late = list.refresh();
  // The renewal above has already called `load`, so this answer goes to the restart.
  load.mockResolvedValueOnce({ list: [{ id: 5 }], lastPage: 1 });
  await Promise.all([late, list.restart()]);
  expect(ids(list.rows)).toEqual([5]);
});

test('a renewal that got lost comes after all, once the phone is back in the net', async () => {
  let rows = numbers(2);
  const load = server(() => rows);
  const list = useList((page, size) => load(page, size), { renew: false });
  await list.refresh();
  load.mockRejectedValueOnce(new Error('down'));
  await list.refresh();
  rows = numbers(3);
  // Nothing returns the promise of this reload, so the test polls for its rows.
  trigger('retry');
  await vi.waitFor(() => expect(ids(list.rows)).toEqual([0, 1, 2]), 60_000);
});

test('rows that are known show until the new ones come', async () => {
  const load = server(() => numbers(2));
  const list = useList((page, size) => load(page, size), { renew: false });
  const renewed = list.restartFrom([{ id: 7 }, { id: 0 }]);
  expect([list.state, ids(list.rows)]).toEqual(['ready', [7, 0]]);
  await renewed;
  expect(ids(list.rows)).toEqual([0, 1]);
  // Without known rows the list is emptied at once, before an answer can come.
  void list.restartFrom();
  expect([list.state, list.rows]).toEqual(['loading', []]);
});

test('what is changed while a list renews isn’t undone by an answer from before', async () => {
  let on = false;
  const list = useList(async () => [{ id: 1, on }], { renew: false });
  await list.refresh();
  const renewed = list.refresh();
  // Also switches what the server will answer. The pending answer still says false; the replaced
  // row makes `refresh` discard it and ask again.
  list.rows = [{ id: 1, on: (on = true) }];
  await renewed;
  expect(list.rows).toEqual([{ id: 1, on: true }]);
});
