/*
 * Checks how a page's share is completed with the sharer's id, turned into a web address and
 * handed to the phone's share sheet. `getInfo` is mocked to supply the id, and `stack.top` decides
 * at the end whether the sheet still opens.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { share, shareAppMessage, shareLink } from './share';
import type { Page, LinkToShare } from '@/core/ownPage';
import { stack } from '@/core/pages';
import { phone } from '@/phone';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';

const home = '/pages/mall-index/mall-index';
const goods = '/pages/goods/goods';

vi.mock('@/session/mallUser', async (original) => ({ ...(await original<object>()), getInfo: vi.fn() }));
// Each test starts logged in with the id 12. Answers queued with `Once` are used up first, then
// this one counts again.
beforeEach(() => {
  store.user.hasLogin = true;
  vi.mocked(getInfo).mockResolvedValue({ options: { user_id: 12 } } as never);
});

// For the home alone, the sharer's id goes into `path` and `params` stay as they were, even with a
// `user_id` of 7. With a `page_id` or another page, `path` and the id go into `params`, where 12
// replaces the 7. `sharerAs` adds the same id under a second name.
test.each<[LinkToShare | undefined, LinkToShare]>([
  [undefined, { title: '这是一个分享页面', path: `${home}?user_id=12`, params: {} }],
  [
    { path: home, params: { user_id: 7 } },
    { path: `${home}?user_id=12`, params: { user_id: 7 } },
  ],
  [
    { path: home, params: { page_id: 3 } },
    { path: home, params: { page_id: 3, path: home, user_id: 12 } },
  ],
  [
    { path: goods, params: { id: 9, user_id: 7 } },
    { path: goods, params: { id: 9, path: goods, user_id: 12 } },
  ],
  [
    { path: goods, params: { middleman_id: 0 }, sharerAs: 'middleman_id' },
    { path: goods, params: { middleman_id: 12, path: goods, user_id: 12 }, sharerAs: 'middleman_id' },
  ],
])('the share of %j', async (payload, shared) => expect(await shareAppMessage(payload)).toEqual(shared));

test('a link of somebody whom the mall doesn’t know names nobody', async () => {
  const nobody = { path: goods, params: { path: goods, user_id: 0 } };
  vi.mocked(getInfo).mockRejectedValueOnce('down');
  expect(await shareAppMessage({ path: goods })).toEqual(nobody);
  vi.mocked(getInfo).mockResolvedValueOnce({ platform: 'app' } as never);
  expect(await shareAppMessage({ path: goods })).toEqual(nobody);
  // `getInfo` would answer with 12 again here, so the 0 shows that the login is checked first.
  store.user.hasLogin = false;
  expect(await shareAppMessage({ path: goods })).toEqual(nobody);
});

test("a shared page's link leads through the mall home", async () => {
  const link = shareLink(await shareAppMessage({ path: goods, params: { id: 9 } }));
  const { scene, params } = Object.fromEntries(new URLSearchParams(link.split('?')[1]));
  expect([scene, JSON.parse(params!)]).toEqual(['share', { id: 9, path: goods, user_id: 12 }]);
});

test('a page shares itself, or the page that it names', async () => {
  vi.stubGlobal('document', { title: '社区活动' });
  vi.stubGlobal('location', { hash: '#/pages/activity/detail?id=3' });
  const sent = vi.spyOn(phone, 'share').mockResolvedValue(undefined);
  stack.top = { key: 'activity' } as Page;
  // `share` compares pages with `===`, so the page is read back from the stack.
  const page = stack.top;
  await share(page, { desc: '活动室见' });
  await share(page, { title: '礼盒', path: home });
  expect(sent.mock.calls).toEqual([
    [{ title: '社区活动', text: '活动室见', url: 'http://127.0.0.1/#/pages/activity/detail?id=3' }],
    [{ title: '礼盒', text: undefined, url: `http://127.0.0.1/#${home}?user_id=12` }],
  ]);
});

test('who has gone on before the link is complete gets no sheet', async () => {
  // The method may still be spied on from the test before, whose calls would count here.
  const sent = vi.spyOn(phone, 'share').mockReset();
  stack.top = { key: 'goods' } as Page;
  const page = stack.top;
  // Moves to another page while `share` waits for the sharer's id. That wait only happens for a
  // payload with a `path`.
  vi.mocked(getInfo).mockImplementationOnce(async () => {
    stack.top = { key: 'next' } as Page;
    return { options: { user_id: 12 } } as never;
  });
  await share(page, { title: '礼盒', path: goods });
  expect(sent).not.toHaveBeenCalled();
});
