import { expect, test } from 'vitest';
import { shareAppMessage, shareLink, type SharePayload } from './share';

const home = '/pages/mall-index/mall-index';

test.each<[SharePayload | undefined, SharePayload]>([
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
