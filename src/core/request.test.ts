import { beforeEach, expect, test, vi } from 'vitest';
import { addMerchantRoutes, onTransportFailure, pushFormId, refusalText, request } from './request';
import { settings } from './settings';
import { clearStorage, setStorageSync } from './storage';
import { store } from '@/store';

const sent = vi.fn<(url: URL, options: RequestInit) => Promise<Response>>();
vi.stubGlobal('fetch', sent);
const answer = (body: string, status = 200) => sent.mockResolvedValueOnce(new Response(body, { status }));
const last = () => {
  const [url, options] = sent.mock.lastCall!;
  return { url: String(url), body: options.body, headers: options.headers as Record<string, string> };
};
const mallUrl = 'http://mall.example/web/index.php?_mall_id=1&r=';

beforeEach(() => {
  clearStorage();
  setStorageSync('accessToken', 'stored');
  store.user.accessToken = 'mall';
});

test('each server gets its own headers', async () => {
  answer('{"code":200}');
  await request({ url: '/wx/user', data: { name: '林' }, header: { contentType: 'application/json' } });
  expect(last().headers).toMatchObject({ token: 'stored', 'content-type': 'application/json' });
  expect(last().headers).not.toHaveProperty('X-Access-Token');
  expect(last().body).toBe('{"name":"林"}');

  store.user.tempParentId = 15;
  answer('{"code":0}');
  await request({ url: `${mallUrl}index/config`, data: { a: 1 } }, 2);
  expect(last().headers).toMatchObject({
    ...{ 'X-Access-Token': 'mall', 'X-User-Id': '15', type: '1', 'Mch-Access-Token': 'stored' },
  });
  expect(last().headers).not.toHaveProperty('token');
  expect(String(last().body)).toBe('a=1');
});

test("only a merchant's routes get the merchant's token", async () => {
  addMerchantRoutes(['mch/orders']);
  setStorageSync('MCH2019', { token: 'merchant' });
  for (const [route, token] of [
    ['mch/orders', 'merchant'],
    ['goods/list', 'stored'],
  ]) {
    answer('{"code":0}');
    await request({ url: mallUrl + route }, 2);
    expect(last().headers['Mch-Access-Token']).toBe(token);
  }
});

test('the points service is at its own port, and tapped forms travel once', async () => {
  pushFormId('f1');
  answer('{}');
  await request({ url: ':9003/web/shoppointsmall/get', method: 'get', data: { page: 2 } });
  expect(last().url).toBe(`http://127.0.0.1:${settings.pointsPort}/web/shoppointsmall/get?page=2`);
  expect(last().headers['X-Form-Id-List']).toBe('["f1"]');
  answer('{}');
  await request({ url: '/x' });
  expect(last().headers['X-Form-Id-List']).toBe('[]');
});

test('refusals reject with the words of the server, and are no network errors', async () => {
  const told = vi.fn();
  onTransportFailure(told);
  answer('{"status":500,"message":"余额不足"}', 400);
  const refusal = await request({ url: '/pay' }).catch((error) => error);
  expect(refusal).toMatchObject({ status: 400, data: { data: { status: 500, message: '余额不足' } } });
  expect(refusalText(refusal)).toBe('余额不足');

  answer('{"code":-1,"msg":"请先登录"}');
  await expect(request({ url: `${mallUrl}user/user_info` }, 2)).rejects.toContain('请先登录');
  expect(told).not.toHaveBeenCalled();

  answer('<h1>Bad Gateway</h1>', 502);
  await expect(request({ url: '/x' })).rejects.toMatchObject({ code: 400, msg: 'HTTP 502' });
  sent.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  const failure = await request({ url: '/x' }).catch((error) => error);
  expect(failure).toMatchObject({ code: 400, msg: 'Failed to fetch' });
  expect(told).toHaveBeenCalledTimes(2);
  // The person knows already.
  expect(refusalText(failure)).toBe('');
});
