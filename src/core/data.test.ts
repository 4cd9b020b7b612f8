import { expect, test, vi } from 'vitest';
import { useList } from './data';
import { trigger } from './events';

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
  const list = useList((page, size) => load(page, size), { renew: false, size: 2 });
  await list.refresh();
  await list.more();
  expect(ids(list.rows)).toEqual([0, 1, 2, 3]);

  rows = [{ id: 9 }, ...rows];
  load.mockClear();
  await list.refresh();
  expect(load.mock.calls).toEqual([[1, 4]]);
  expect(ids(list.rows)).toEqual([9, 0, 1, 2]);
  await list.more();
  await list.more();
  expect(ids(list.rows)).toEqual([9, 0, 1, 2, 3, 4, 5, 6]);
  expect(list.ended).toBe(true);
});

test('a very long list renews what it has with few questions, none for more than a server hands out', async () => {
  const load = server(() => numbers(2000));
  const list = useList((page, size) => load(page, size), { renew: false, size: 300 });
  for (let page = 0; page < 4; page++) await (page ? list.more() : list.refresh());
  load.mockClear();
  await list.refresh();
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
    expect(load).toHaveBeenCalledTimes(pagination?.page_count ? 3 : 4);
  }
});

test('the next page can come while the list renews, and a row that has moved stands once', async () => {
  let rows = numbers(6);
  const load = server(() => rows);
  const list = useList((page, size) => load(page, size), { renew: false, size: 2 });
  await list.refresh();
  const renewed = list.refresh();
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
  trigger('retry');
  await vi.waitFor(() => expect(ids(list.rows)).toEqual([0, 1, 2]));
});

test('rows that are known show until the new ones come', async () => {
  const load = server(() => numbers(2));
  const list = useList((page, size) => load(page, size), { renew: false });
  const renewed = list.restartFrom([{ id: 7 }, { id: 0 }]);
  expect([list.state, ids(list.rows)]).toEqual(['ready', [7, 0]]);
  await renewed;
  expect(ids(list.rows)).toEqual([0, 1]);
  void list.restartFrom();
  expect([list.state, list.rows]).toEqual(['loading', []]);
});

test('what is changed while a list renews isn’t undone by an answer from before', async () => {
  let on = false;
  const list = useList(async () => [{ id: 1, on }], { renew: false });
  await list.refresh();
  const renewed = list.refresh();
  list.rows = [{ id: 1, on: (on = true) }];
  await renewed;
  expect(list.rows).toEqual([{ id: 1, on: true }]);
});
