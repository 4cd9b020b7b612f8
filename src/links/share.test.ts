import { expect, test, vi } from 'vitest';
import { share, shareAppMessage, shareLink } from './share';
import type { Shared } from '@/core/pages';
import { phone } from '@/phone';

const home = '/pages/mall-index/mall-index';

test.each<[Shared | undefined, Shared]>([
  [undefined, { title: '这是一个分享页面', path: `${home}?user_id=0`, params: {} }],
  [
    { path: home, params: { user_id: 7 } },
    { path: `${home}?user_id=0&user_id=7`, params: { user_id: 7 } },
  ],
  [
    { path: home, params: { page_id: 3 } },
    { path: home, params: { page_id: 3, path: home, user_id: 0 } },
  ],
  [
    { path: '/pages/goods/goods', params: { id: 9, user_id: 7 } },
    { path: '/pages/goods/goods', params: { id: 9, path: '/pages/goods/goods', user_id: 0 } },
  ],
])('the share of %j', (payload, shared) => expect(shareAppMessage(payload)).toEqual(shared));

test("a shared page's link leads through the mall home", () => {
  const [, query] = shareLink(shareAppMessage({ path: '/pages/goods/goods', params: { id: 9 } })).split('?');
  const { scene, params } = Object.fromEntries(new URLSearchParams(query));
  expect([scene, JSON.parse(params!)]).toEqual(['share', { id: 9, path: '/pages/goods/goods', user_id: 0 }]);
});

test('a page shares itself, or the page that it names', async () => {
  vi.stubGlobal('document', { title: '社区活动' });
  vi.stubGlobal('location', { hash: '#/pages/activity/detail?id=3' });
  const sent = vi.spyOn(phone, 'share').mockResolvedValue(undefined);
  await share({ desc: '活动室见' });
  await share({ title: '礼盒', path: home });
  expect(sent.mock.calls).toEqual([
    [{ title: '社区活动', text: '活动室见', url: 'http://127.0.0.1/#/pages/activity/detail?id=3' }],
    [{ title: '礼盒', text: undefined, url: `http://127.0.0.1/#${home}?user_id=0` }],
  ]);
});
