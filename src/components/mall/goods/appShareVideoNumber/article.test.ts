/*
 * Runs `useArticle` on a fake clock with a faked `ask`, and checks the link, the dialogs and the
 * closing of the sheet. Each request for the link takes the next function from `answers`, while
 * the publication succeeds unless a test overrides it. `later` moves the clock and lets promises
 * settle, so its calls form a test's timeline.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useArticle } from './article';
import { answerModal, dialogs } from '@/core/dialogs';
import { ask, Refused, Unreachable } from '@/core/request';
import { addMaterial, articleUrl } from '@/resources/mall/goods/goods';

// The error classes stay real, as `useArticle` recognizes refusals by `instanceof Refused`.
vi.mock('@/core/request', async (load) => ({ ...(await load<object>()), ask: vi.fn() }));

const LINK = 'https://mall.example/#/pages/goods/video?goods_id=7';
let answers: (() => unknown)[];
const close = vi.fn();
const tries = () => vi.mocked(ask).mock.calls.filter(([call]) => call === articleUrl).length;
const later = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  dialogs.modals = [];
  answers = [];
  vi.mocked(ask).mockImplementation(async (call) =>
    call === addMaterial ? { media_id: 1 } : (answers.shift()?.() ?? { url: '' }),
  );
});
afterEach(() => vi.useRealTimers());

const fail = (error: Error) => () => {
  throw error;
};

test('asks for the link every second, also after a lost answer, until it is there', async () => {
  answers = [() => ({ url: '' }), fail(new Unreachable()), () => ({ url: LINK })];
  const article = useArticle(close);
  void article.start(7);
  await later(0.9);
  expect(tries()).toBe(0);
  await later(10);
  expect([tries(), article.article_url, article.isLoading]).toEqual([3, LINK, false]);
  expect(dialogs.modals).toEqual([]);
});

test('each opening tries for sixteen seconds, then says why it has failed', async () => {
  const article = useArticle(close);
  void article.start(7);
  await later(10);
  article.stop();
  void article.start(7);
  // Ticks 1 to 15 only ask for the link. Tick 16 reports the failure and still sends its request,
  // hence 16 tries below.
  await later(15.5);
  expect(dialogs.modals).toEqual([]);
  await later(10);
  expect(dialogs.modals).toMatchObject([{ content: '获取视频号链接异常,请稍后重试', showCancel: false }]);
  expect([tries(), dialogs.modals.length]).toEqual([10 + 16, 1]);
  expect(close).not.toHaveBeenCalled();
  answerModal(dialogs.modals[0]!.id, true);
  await later(0);
  expect(close).toHaveBeenCalledOnce();
});

test('shows repeated refusals once, and none after the sheet was closed', async () => {
  const slowly = () => new Promise((_, refuse) => setTimeout(() => refuse(new Refused('视频已下架')), 1500));
  answers = [slowly, slowly, slowly, slowly];
  const article = useArticle(close);
  void article.start(7);
  // Requests leave at seconds 1 and 2, and are refused at 2.5 and 3.5. The first refusal ends the
  // loading, so the second is dropped.
  await later(5);
  expect(dialogs.modals.map(({ content }) => content)).toEqual(['视频已下架']);

  dialogs.modals = [];
  answers = [slowly];
  void article.start(7);
  // The request from second 1 is still under way when `stop` raises `opening`, so its refusal at
  // 2.5 is ignored.
  await later(1.2);
  article.stop();
  await later(5);
  expect([dialogs.modals, dialogs.loading]).toEqual([[], []]);
});

test('says why a video can’t be published; a failed network has its own message', async () => {
  const article = useArticle(close);
  // Rejects the publication, which is the first call, so the link is never asked for.
  vi.mocked(ask).mockRejectedValueOnce(new Refused('该商品暂无视频'));
  void article.start(7);
  await later(0);
  expect(dialogs.modals[0]!.content).toBe('该商品暂无视频');
  dialogs.modals = [];
  vi.mocked(ask).mockRejectedValueOnce(new Unreachable());
  void article.start(7);
  await later(3);
  // The one call of `close` comes from the lost answer: nobody has answered the refusal's dialog.
  expect([dialogs.modals, close.mock.calls.length, tries()]).toEqual([[], 1, 0]);
});
