/*
 * Tests how `ask` turns the description of a call into a `fetch`, and what is sent back into a
 * value or an error. The mock `sent` stands in for `fetch`: a test queues answers in the order in
 * which the requests will come, calls `ask`, and then looks at the last request or at the number
 * of requests. Much of it is about forms marked `once`: if their answer is lost, the next try
 * first asks `/sent` whether the key has arrived. Storage starts afresh for each test, but the
 * mock, the page key and the registered handlers are shared, so a test has to use up what it
 * queues and put back what would disturb the next.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  ask,
  ServerBusy,
  provideMallLogin,
  onTransportFailure,
  needsLogin,
  onUncertainResend,
  pushFormId,
  refusalText,
  Refused,
  Unreachable,
} from './request';
import { listen, trigger } from './events';
import { providePageKey, submissions, forgetSubmissionsSince, markPageLeft } from './idempotency';
import { settings } from './settings';
import { clearUserData, clearStorage, getStorageSync, setStorageSync } from './storage';
import { askByTicket } from './lostSubmission';
import { mall, own, points } from '@/resources/base/call';
import { uploadFile, uploadPhoto } from '@/resources/base/upload';

const sent = vi.fn<(url: URL, options: RequestInit) => Promise<Response>>();
vi.stubGlobal('fetch', sent);
/**
 * Answers one request. The body of a `Response` can be read only once, so each request needs its
 * own; an answer that no request takes would go to the next test.
 */
const answer = (body: string, status = 200) => sent.mockResolvedValueOnce(new Response(body, { status }));
/**
 * The last request, of which there must be one. The body stays as it was sent, as it may be JSON,
 * form fields or a `FormData`; the address becomes text, so that it can be compared with a string.
 */
const last = () => {
  const [url, options] = sent.mock.lastCall!;
  return { url: String(url), body: options.body, headers: options.headers as Record<string, string> };
};

// Each test starts with the token `stored`, which the checks of the headers look for.
beforeEach(() => {
  clearStorage();
  setStorageSync('accessToken', 'stored');
});

test('each server gets its own headers, addresses and bodies', async () => {
  answer('{"code":200,"data":7}');
  // Values named in the path are taken out of the body: page 2 and size 6 give `/order/2/6`, and
  // only `state` is left for the JSON.
  const pickups = own<{ page: number; size: number; state: string }, number>('/order/:page/:size');
  expect(await ask(pickups, { page: 2, size: 6, state: '林' })).toBe(7);
  expect(last()).toMatchObject({
    url: 'http://127.0.0.1/order/2/6',
    headers: { token: 'stored', 'content-type': 'application/json' },
    body: '{"state":"林"}',
  });
  expect(last().headers).not.toHaveProperty('X-Access-Token');

  // The mall gets this as `X-User-Id`. Headers are text, so the number 15 is expected as "15".
  setStorageSync('tempParentId', 15);
  answer('{"code":0}');
  await ask(mall<{ a: number }>('index.config'), { a: 1 });
  expect(last()).toMatchObject({
    url: expect.stringMatching(/_mall_id=1&r=api\/index\/config$/),
    headers: { 'X-Access-Token': 'stored', 'X-User-Id': '15', type: '1', 'Mch-Access-Token': 'stored' },
  });
  expect(last().headers).not.toHaveProperty('token');
  // The mall's body is form-encoded, unlike the JSON above.
  expect(String(last().body)).toBe('a=1');
});

const post = mall<object>('mch.post', { method: 'GET' });
/**
 * This path has a query of its own, so a value called `size` would compete with the 100 that is
 * written there.
 */
const payments = own<object>('/payments?page=1&size=100', { method: 'GET' });
// Apart from `size`, these are `r` and `_mall_id`, which the mall's address uses itself, and
// spellings that a server may read as the same name: PHP, for one, turns dots and spaces in
// parameter names into underscores. The last row covers a call by POST.
test.each([
  ...['r', ' r', 'r[]', 'r[0]', 'r\0', '_mall_id', '_mall.id', '_mall id', '_mall[id', '_mall_id[]'].map(
    (name) => [name, post] as const,
  ),
  ['size', payments] as const,
  ['r', { ...post, method: 'POST' }] as const,
])('what a page says as "%s" never makes another call of its own', async (name, call) => {
  // Sends `id` along with the extra value, and returns address and body. Both must equal those of
  // the call without the extra value, so it has to be dropped, not just sent in another place.
  const sentFor = async (said: object) => {
    answer(call.server === 'mall' ? '{"code":0}' : '{"code":200}');
    await ask(call, { id: 7, ...said });
    const { url, body } = last();
    return [url, String(body)];
  };
  const usual = await sentFor({});
  expect(await sentFor({ [name]: 'api/share/cash' })).toEqual(usual);
});

// With `merchant: false` the header still exists, but has the person's own token, even while a
// merchant is logged in.
test("only a merchant's calls get the merchant's token", async () => {
  setStorageSync('MCH2019', { token: 'merchant' });
  for (const [merchant, token] of [
    [true, 'merchant'],
    [false, 'stored'],
  ] as const) {
    answer('{"code":0}');
    await ask(mall('mch.orders', { merchant }));
    expect(last().headers['Mch-Access-Token']).toBe(token);
  }
});

test("a merchant whose own login isn't taken any more is led to that one", async () => {
  setStorageSync('MCH2019', { token: 'merchant' });
  const closed = vi.fn();
  listen('officeClosed', closed);
  answer('{"code":-1,"msg":"请先登录"}');
  await expect(ask(mall('mch.orders', { merchant: true }))).rejects.toMatchObject({ needsLogin: false });
  // The event has the token that was refused, and the words to show. `needsLogin` is false, as the
  // person's own login isn't the one that has ended.
  expect(closed).toHaveBeenCalledWith({ token: 'merchant', words: '店铺登录已失效，请重新登录' });
});

test('a merchant whose token of the mall has run out stays in the office', async () => {
  const orders = mall<void, number>('mch.orders', { merchant: true });
  setStorageSync('MCH2019', { token: 'merchant' });
  const closed = vi.fn();
  listen('officeClosed', closed);
  // `true` means that the call can be repeated. The new token has to be in storage by then,
  // because the repeated request takes it from there.
  const renew = vi.fn(async () => {
    setStorageSync('accessToken', 'renewed');
    return true;
  });
  provideMallLogin({ arrival: () => undefined, renew });
  // Two requests for one `ask`: the first is refused, `renew` runs, and the second brings the 3.
  answer('{"code":-1,"msg":"请先登录"}');
  answer('{"code":0,"data":3}');
  expect(await ask(orders)).toBe(3);
  expect(last().headers).toMatchObject({ 'X-Access-Token': 'renewed', 'Mch-Access-Token': 'merchant' });
  expect(closed).not.toHaveBeenCalled();

  // A second no is about the shop's login, and the mall's isn't asked about again.
  answer('{"code":-1,"msg":"请先登录"}');
  // The same refusal after a renewal can't be due to the mall's token, so now the office closes.
  answer('{"code":-1,"msg":"请先登录"}');
  await expect(ask(orders)).rejects.toMatchObject({ needsLogin: false });
  expect(closed).toHaveBeenCalledOnce();
  // One renewal for each `ask`: the first was sent with `stored`, the second with `renewed`. The
  // refusal of the repeated request doesn't lead to a third.
  expect(renew.mock.calls).toEqual([
    ['stored', false],
    ['renewed', false],
  ]);
  // The provider outlasts the test. With one that renews, a refusal in a later test would cause a
  // second request, for which no answer is queued.
  provideMallLogin({ arrival: () => undefined, renew: async () => false });
});

test('what one person asks the mall is never sent in the name of the next', async () => {
  const add = mall<{ num: number }>('cart.add');
  const logIn = (id: number) => {
    setStorageSync('lastPerson', id);
    setStorageSync('accessToken', `mall ${id}`);
  };
  // It claims success each time, so that only the change of person can keep `ask` from repeating
  // the call.
  const renew = async () => true;
  provideMallLogin({ arrival: () => undefined, renew });
  // Refused late, after somebody else has logged in.
  logIn(1);
  // The other person logs in while the request is on its way. A repeated one would put the first
  // person's goods into the cart with the token `mall 2`.
  sent.mockImplementationOnce(async () => {
    logIn(2);
    return new Response('{"code":-1,"msg":"请先登录"}');
  });
  const before = sent.mock.calls.length;
  await expect(ask(add, { num: 1 })).rejects.toMatchObject({ needsLogin: true });
  expect(sent.mock.calls.length).toBe(before + 1);
  // Still waiting for the mall's token.
  let arrive = () => {};
  // `ask` waits for `arrival` before it sends anything. The person changes during that wait, so
  // the request must not go out at all: the count below stays at `before + 1`.
  const arrival = new Promise<void>((resolve) => (arrive = resolve));
  provideMallLogin({ arrival: () => arrival, renew });
  const waiting = ask(add, { num: 1 });
  logIn(3);
  arrive();
  await expect(waiting).rejects.toMatchObject({ needsLogin: true });
  expect(sent.mock.calls.length).toBe(before + 1);
  provideMallLogin({ arrival: () => undefined, renew: async () => false });
});

test('a mall that is too busy to renew its token has done nothing of what was asked with it', async () => {
  // The renewal is a call through `ask` itself, so its failure is what the caller of the order
  // gets to see.
  provideMallLogin({ arrival: () => undefined, renew: () => ask(mall('passport.loginr', { login: true })) });
  answer('{"code":-1,"msg":"请先登录"}');
  answer('', 500);
  const refusal = await ask(mall('order.submit', { once: true })).catch((error: unknown) => error);
  expect(refusal).toBeInstanceOf(ServerBusy);
  // A 500 usually leaves open whether the server has done its work. Here it belongs to the
  // renewal, while the order itself was refused for its login, so it can be sent again without
  // risk of a second one.
  expect(refusal).toMatchObject({ mayBeProcessed: false });
  provideMallLogin({ arrival: () => undefined, renew: async () => false });
});

test('the points service is at its own port, and tapped forms travel once', async () => {
  pushFormId('f1');
  const goods = points<{ page: number }, object>('/web/shoppointsmall/get', { method: 'GET', bare: true });
  answer('{}');
  await ask(goods, { page: 2 });
  expect(last().url).toBe(`http://127.0.0.1:${settings.pointsPort}/web/shoppointsmall/get?page=2`);
  // The collected ids go out with the first request and are then dropped: the second one has an
  // empty list.
  expect(last().headers['X-Form-Id-List']).toBe('["f1"]');
  answer('{}');
  await ask(goods, { page: 2 });
  expect(last().headers['X-Form-Id-List']).toBe('[]');
});

test.each([
  ['audio/mpeg', 'photo.mp3'],
  ['video/quicktime', 'photo.mov'],
  ['image/png', 'photo.png'],
])('a file of the type %s is called %s, and goes with what it is about', async (type, name) => {
  // An upload takes two requests: the first reads the content behind the `blob:` address, the
  // second sends it. The type of that content decides the file's name.
  sent.mockResolvedValueOnce(new Response(new Blob(['…'], { type })));
  answer('{"code":0}');
  await ask(mall<{ file: string; id: string }>('upload.file', { sends: 'file' }), { file: 'blob:1', id: '' });
  const body = last().body as FormData;
  expect((body.get('file') as File).name).toBe(name);
  // The empty `id` has to be in the form as well, and not be left out as if it had no value.
  expect([body.get('file_name'), body.get('id')]).toEqual([name, '']);
});

test('a no ends with the words of the server, and is no network error', async () => {
  const told = vi.fn();
  onTransportFailure(told);
  // A refusal may come with an HTTP error or with HTTP 200, and its number may be in `status` or
  // in `code`. In both cases the server's words count.
  for (const [body, status, words] of [
    ['{"status":500,"message":"余额不足"}', 400, '余额不足'],
    ['{"code":500,"message":"已被接单"}', 200, '已被接单'],
  ] as const) {
    answer(body, status);
    const refusal = await ask(own('/pay')).catch((error) => error);
    expect(refusal).toBeInstanceOf(Refused);
    expect(refusalText(refusal)).toBe(words);
  }
  answer('{"code":-1,"msg":"请先登录"}');
  await expect(ask(mall('user.user_info'))).rejects.toMatchObject({ needsLogin: true });
  expect(told).not.toHaveBeenCalled();

  answer('<h1>Bad Gateway</h1>', 502);
  await expect(ask(own('/x'))).rejects.toMatchObject({ message: 'HTTP 502' });
  sent.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  const failure = await ask(own('/x')).catch((error) => error);
  expect(failure).toBeInstanceOf(Unreachable);
  // Once for the 502 with a web page, and once for the failed `fetch`. The three refusals above
  // don't count.
  expect(told).toHaveBeenCalledTimes(2);
  // The person knows already.
  expect(refusalText(failure)).toBe('');
});

/**
 * `fetch` rejects with a `TypeError` if it gets no response. That doesn't tell whether the request
 * has reached the server.
 */
const lose = () => sent.mockRejectedValueOnce(new TypeError('Failed to fetch'));
const callsSoFar = () => sent.mock.calls.length;

test('a form whose answer is lost makes one record', async () => {
  const book = own<{ time: string }, number>('/book', { once: true });
  const keyOf = () => JSON.parse(String(last().body)).key;
  lose();
  await ask(book, { time: '8:00' }).catch(() => {});
  const key = keyOf();

  // Sent again it is the same one.
  const tooSoon = () => answer('{"code":429,"message":"操作过于频繁"}', 429);
  // Each round takes two requests: the question whether the key has arrived, answered with
  // `false`, and then the form, which fails again. As the outcome stays open, the key must stay
  // the same.
  for (const fail of [lose, tooSoon, () => answer('', 500)]) {
    answer('{"code":200,"data":false}');
    fail();
    await ask(book, { time: '8:00' }).catch(() => {});
    expect(keyOf()).toBe(key);
  }

  // A changed one first hears that the earlier one has arrived.
  answer('{"code":200,"data":true}');
  // The last request is the question with the old key, so the form for 9:00 wasn't sent. The error
  // settles the earlier one, and the next try goes out at once with a new key.
  await expect(ask(book, { time: '9:00' })).rejects.toThrow('上次已提交成功');
  expect(last()).toMatchObject({ url: 'http://127.0.0.1/sent', body: JSON.stringify({ key }) });
  answer('{"code":200,"data":2}');
  expect(await ask(book, { time: '9:00' })).toBe(2);
  const next = keyOf();
  expect(next).not.toBe(key);

  // As long as the person isn't through with the form, what has come of it stays; the next form is another.
  const before = callsSoFar();
  // The same form brings the stored result 2 without a request.
  expect(await ask(book, { time: '9:00' })).toBe(2);
  expect(callsSoFar()).toBe(before);
  // The person is through with the form, so from here on the same values mean a new record.
  forgetSubmissionsSince(0);
  answer('{"code":200,"data":3}');
  expect(await ask(book, { time: '9:00' })).toBe(3);
  expect(keyOf()).not.toBe(next);
});

test('where no server can say whether a form has arrived, the person decides whether it is sent again', async () => {
  // A plain value instead of an error, to show that the person's refusal reaches the caller
  // unchanged.
  const NO = 'no';
  const person = vi.fn(async () => {});
  onUncertainResend(person);
  // Answers to the question that are neither `true` nor `false`: an unknown address, a refusal, a
  // web page, nothing, and `null`.
  for (const [at, unknown] of [
    ['<h1>Not Found</h1>', 404],
    ['{"code":500,"message":"接口不存在"}', 200],
    ['<!doctype html><title>Vorn</title>', 200],
    ['', 200],
    ['{"code":200,"data":null}', 200],
  ].entries()) {
    // A path for each round, so that a key left by one round doesn't matter in the next.
    const book = own<{ time: string }, number>(`/reserve${at}`, { once: true });
    lose();
    await ask(book, { time: '8:00' }).catch(() => {});
    // The network is still down.
    lose();
    // The first failure is that of the question. The second is that of the check whether the
    // server answers at all, which the next test shows.
    lose();
    await expect(ask(book, { time: '9:00' })).rejects.toBeInstanceOf(Unreachable);
    // Who has to log in first is asked to, and the question comes again after that.
    answer('{"code":401,"message":"登录已过期"}');
    await expect(ask(book, { time: '9:00' })).rejects.toMatchObject({ needsLogin: true });
    // The person is asked both for the same values and for changed ones. After a no, the form
    // isn't sent: only the answer to the question is queued.
    for (const time of ['8:00', '9:00']) {
      answer(...(unknown as [string, number]));
      person.mockRejectedValueOnce(NO);
      await expect(ask(book, { time })).rejects.toBe(NO);
    }
    const before = person.mock.calls.length;
    answer(...(unknown as [string, number]));
    answer('{"code":200,"data":3}');
    expect(await ask(book, { time: '8:00' })).toBe(3);
    expect(person).toHaveBeenCalledTimes(before + 1);
  }
});

test('a server that lets no phone read this answer can’t say either', async () => {
  const person = vi.fn(async () => {});
  onUncertainResend(person);
  const book = own<{ time: string }, number>('/table', { once: true });
  lose();
  await ask(book, { time: '8:00' }).catch(() => {});
  // The browser keeps the answer to itself, and says no more than that there is one.
  lose();
  // This takes three requests: the question fails, a second one shows that the server does answer,
  // and the form follows once the person has agreed. Without the second one, this would look like
  // a dead network.
  answer('');
  answer('{"code":200,"data":3}');
  expect(await ask(book, { time: '8:00' })).toBe(3);
  expect(person).toHaveBeenCalledOnce();
  // The question, the check and the form can each be aborted.
  for (const [, options] of sent.mock.calls.slice(-3)) expect(options.signal).toBeDefined();
});

test('what never got anywhere is sent again without a question', async () => {
  const person = vi.fn(async () => {});
  onUncertainResend(person);
  const book = own<{ time: string }, number>('/visit', { once: true });
  // While the phone is offline, a failed request can't have reached the server, so
  // `mayBeProcessed` is false.
  vi.stubGlobal('navigator', { onLine: false });
  lose();
  await expect(ask(book, { time: '8:00' })).rejects.toMatchObject({ mayBeProcessed: false });
  vi.stubGlobal('navigator', { onLine: true });
  answer('{"code":401,"message":"登录已过期"}');
  await expect(ask(book, { time: '8:00' })).rejects.toMatchObject({ needsLogin: true });
  const before = callsSoFar();
  answer('{"code":200,"data":3}');
  expect(await ask(book, { time: '8:00' })).toBe(3);
  // Just the form: neither the failure while offline nor the 401 leaves anything to ask `/sent`
  // about.
  expect(callsSoFar()).toBe(before + 1);
  expect(person).not.toHaveBeenCalled();
});

/** What whoever asks learns; a server that is busy tells it in words, and the network in a dialog. */
function learnt(error: unknown) {
  if (needsLogin(error)) return 'log in first';
  if (error instanceof Refused) return error.forGood ? 'no, for good' : 'no';
  // An unexpected error is returned as it is, so that the failed comparison shows it.
  if (!(error instanceof Unreachable)) return error;
  // `ServerBusy` is a kind of `Unreachable`, so it gets this far. It counts as busy only if it has
  // Chinese words to show.
  const by = error instanceof ServerBusy && /\p{Script=Han}/u.test(refusalText(error)) ? 'busy' : 'lost';
  return `ask again: ${by}${error.mayBeProcessed ? ', may be done' : ''}`;
}
const [PAGE, BUSY, LOST] = [
  '<html><title>Release</title></html>',
  'ask again: busy, may be done',
  'ask again: lost, may be done',
];
/**
 * The words are in both `message` and `msg`, so that one body serves the own server and the mall.
 */
const said = (words: string, code = 500) => JSON.stringify({ code, message: words, msg: words });

// The mall's result is given only where it differs. Code 200 is a yes from the own server and a no
// from the mall, whose yes is 0. With HTTP 500, an envelope with words is a refusal by the own
// server, but leaves open what the mall has done. A 429 without words lacks "may be done": the
// request was turned away before any work.
test.each<[status: number, body: string, ofOwn: string, ofMall?: string]>([
  [200, said('成功', 200), 'yes', 'no'],
  [200, said('', 0), 'no', 'yes'],
  [200, said('余额不足'), 'no'],
  [200, said('登录已过期'), 'log in first'],
  [200, '', LOST],
  [200, PAGE, LOST],
  [200, '{"code":200,"da', LOST],
  [400, said('余额不足'), 'no'],
  [401, said('请重新验证身份'), 'log in first'],
  [401, '', 'log in first'],
  [401, PAGE, LOST],
  [403, said('无权查看'), 'no, for good'],
  [403, '', 'no'],
  [403, PAGE, LOST],
  [404, said('订单不存在'), 'no, for good'],
  [404, '{"message":"No message available"}', 'no'],
  [404, '', 'no'],
  [404, PAGE, 'no'],
  [429, said('密码错误次数过多'), 'no', 'ask again: busy'],
  [429, '', 'ask again: busy'],
  [429, PAGE, 'ask again: busy'],
  [500, said('余额不足'), 'no', BUSY],
  [500, said('登录已过期'), 'log in first', BUSY],
  [500, '{"status":500,"message":"Connection is not available"}', BUSY],
  [500, '', BUSY],
  [500, PAGE, BUSY],
  [503, said('系统维护中', 503), BUSY],
  [503, PAGE, LOST],
  [504, '{"message":"Endpoint request timed out"}', LOST],
  [524, '<h1>A timeout occurred</h1>', LOST],
])('HTTP %i with %j is a "%s"', async (status, body, ofOwn, ofMall = ofOwn) => {
  const learns = (call: Parameters<typeof ask>[0]) => {
    answer(body, status);
    return ask(call).then(() => 'yes', learnt);
  };
  expect([await learns(own('/pay')), await learns(mall('order.pay'))]).toEqual([ofOwn, ofMall]);
});

test.each<[string, Parameters<typeof own>[1], string, unknown]>([
  ['nothing, without an envelope', { bare: true }, '', null],
  ['a text, without an envelope', { bare: true }, '/images/1.png', '/images/1.png'],
  ['nothing, where anything is a yes', { accepts: () => true }, '', null],
  ['a page in its place', { bare: true }, PAGE, LOST],
])('what has come of a call that is answered with %s', async (_, manner, body, becomes) => {
  answer(body);
  // A value passes and an error becomes its description, so one comparison covers both.
  expect(await ask(own('/pay', manner)).catch(learnt)).toBe(becomes);
});

test('a photo that stands nowhere hasn’t been kept', async () => {
  const photo = { file: 'blob:1', id: '' };
  for (const [keep, body] of [
    [() => ask(uploadPhoto, photo), ''],
    [() => ask(uploadFile, photo), '{"code":0,"data":{}}'],
  ] as const) {
    // First the photo's content, then the server's answer to the upload. Neither of the two
    // answers says where the photo is, so both count as failed although the status is 200.
    sent.mockResolvedValueOnce(new Response(new Blob(['…'], { type: 'image/png' })));
    answer(body);
    await expect(keep()).rejects.toThrow('上传失败');
  }
});

test('whoever leaves while a form is sent, and comes back, sends the same one', async () => {
  const book = own<{ time: string }, number>('/book', { once: true });
  const keys = () => sent.mock.calls.map(([, options]) => JSON.parse(String(options!.body)).key);
  let page = 'first';
  providePageKey(() => page);
  // `keys` parses the body of each recorded request. Those of earlier tests include uploads, which
  // aren't JSON.
  sent.mockClear();
  sent.mockImplementation(async () => new Response('{"code":200,"data":1}'));
  const leaving = ask(book, { time: '8:00' });
  // The page is left while its form is still on its way. Coming back and sending the same values
  // must reuse the key, or there would be two records.
  markPageLeft(page);
  const again = ask(book, { time: '8:00' });
  await Promise.all([leaving, again]);
  await ask(book, { time: '8:00' });
  expect(new Set(keys()).size).toBe(1);

  // Another page means another one, and hears nothing of this.
  page = 'second';
  await ask(book, { time: '8:00' });
  expect(new Set(keys()).size).toBe(2);

  // Who has changed it meanwhile hears first that it has come through.
  forgetSubmissionsSince(0);
  const changing = ask(book, { time: '8:00' });
  markPageLeft(page);
  await expect(ask(book, { time: '9:00' })).rejects.toThrow('上次已提交成功');
  await changing;
  // The third key is that of `changing`. The form for 9:00 was stopped before it got one of its
  // own.
  expect(new Set(keys()).size).toBe(3);
  // Removes the standing answer, so that an unexpected request in a later test isn't met with a
  // yes.
  sent.mockReset();
});

test('what is tapped on a tab goes on when that is left, and the next one is another', async () => {
  const add = own<{ sku: number }, number>('/basket', { once: true });
  providePageKey(() => 'tab');
  answer('{"code":200,"data":1}');
  const adding = ask(add, { sku: 1 });
  // With `false`, what is on its way still finishes, but the same tap later is a new one. The
  // result 2 shows that it was sent, not taken from the first.
  markPageLeft('tab', false);
  await adding;
  answer('{"code":200,"data":2}');
  expect(await ask(add, { sku: 1 })).toBe(2);
});

test('another thing is no second try, and what got lost is still asked about', async () => {
  const NO = 'no';
  const person = vi.fn(async () => Promise.reject(NO));
  onUncertainResend(person);
  // `about` tells which thing a form is for. The lost form for `sku` 1 therefore doesn't hold up 2
  // and 3, but does concern a changed `num` of the same `sku`.
  const add = own<{ sku: number; num: number }, number>('/bag', { once: true, about: ({ sku }) => sku });
  lose();
  await ask(add, { sku: 1, num: 1 }).catch(() => {});
  for (const sku of [2, 3]) {
    answer('{"code":200,"data":5}');
    expect(await ask(add, { sku, num: 1 })).toBe(5);
  }
  expect(person).not.toHaveBeenCalled();
  for (const num of [1, 2]) {
    answer('', 404);
    await expect(ask(add, { sku: 1, num })).rejects.toBe(NO);
    // A reload knows no more than the key.
    submissions.clear();
  }
});

test('the answer that got lost of one page is not that of another, after a reload either', async () => {
  const order = own<{ sku: number }, number>('/order', { once: true });
  for (const isAnew of [false, true])
    for (const [page, isOwn] of [
      ['first', true],
      ['second', false],
    ] as const) {
      // The form is lost on the first page in each round. `own` then tells whether the page that
      // hears of its arrival is the one that sent it, with the submissions in memory or without
      // them.
      providePageKey(() => 'first');
      lose();
      await ask(order, { sku: 1 }).catch(() => {});
      if (isAnew) submissions.clear();
      providePageKey(() => page);
      answer('{"code":200,"data":true}');
      await expect(ask(order, { sku: 2 })).rejects.toMatchObject({ own: isOwn });
    }
});

test('what gets lost after a later one has come through is asked about, too', async () => {
  const add = own<{ sku: number }, number>('/trolley', { once: true });
  providePageKey(() => 'tab');
  let fail = () => {};
  // This request stays open until `fail` is called, so that the later one can come through before
  // it.
  sent.mockImplementationOnce(() => new Promise((_, reject) => (fail = () => reject(new TypeError()))));
  const slow = ask(add, { sku: 1 });
  markPageLeft('tab', false);
  answer('{"code":200,"data":2}');
  await ask(add, { sku: 1 });
  // Forgets what is finished. The slow one is still open, and its later loss must be recorded all
  // the same.
  forgetSubmissionsSince(0);
  fail();
  await expect(slow).rejects.toBeInstanceOf(Unreachable);
  answer('{"code":200,"data":true}');
  await expect(ask(add, { sku: 2 })).rejects.toThrow('上次已提交成功');
});

test.each([
  ['through', 1],
  ['lost, too', 2],
])('what gets lost while a later one is on its way is sent again, once that is %s', async (_, lost) => {
  const add = own<{ sku: number }, number>(`/barrow${lost}`, { once: true });
  providePageKey(() => 'tab');
  const ends: ((failure?: Error) => void)[] = [];
  const keys: string[] = [];
  sent.mockImplementation(async (url, options) => {
    if (String(url).endsWith('/sent')) return new Response('{"code":200,"data":true}');
    keys.push(JSON.parse(String(options!.body)).key);
    // The first two forms wait until the test ends them, and later ones are answered at once.
    // Questions to `/sent` aren't among the keys.
    if (keys.length < 3)
      await new Promise<void>((resolve, reject) =>
        ends.push((failure) => (failure ? reject(failure) : resolve())),
      );
    return new Response('{"code":200,"data":1}');
  });
  const both = [ask(add, { sku: 1 }), ask(add, { sku: 1 })];
  await vi.waitFor(() => expect(ends).toHaveLength(2), 60_000);
  // With `lost` at 1, only the first request fails and the second comes through; at 2, both fail.
  ends.forEach((end, at) => end(at < lost ? new TypeError('Failed to fetch') : undefined));
  await Promise.allSettled(both);
  forgetSubmissionsSince(0);
  // One tap for each lost form. Each reuses a key that is still open, so there are still two keys
  // afterwards; the tap after these gets the third.
  for (let tap = 0; tap < lost; tap++) {
    await ask(add, { sku: 1 });
    forgetSubmissionsSince(0);
  }
  expect(new Set(keys).size).toBe(2);
  // The next one is another.
  await ask(add, { sku: 1 });
  expect(new Set(keys).size).toBe(3);
  sent.mockReset();
});

test('a no to whoever asks with a ticket is a no to both calls', async () => {
  const add = own<{ num: number }, { token: string }>('/queue', { once: true });
  const result = own<{ token: string }>('/queue/result');
  const keys: string[] = [];
  const begin = async (num: number) => {
    answer('{"code":200,"data":{"token":"T"}}');
    const before = callsSoFar();
    const ticket = await ask(add, { num });
    if (callsSoFar() > before) keys.push(JSON.parse(String(last().body)).key);
    else sent.mockReset();
    return ticket;
  };
  // Nobody knows yet what has come of these.
  const overloaded = () => answer('', 500);
  for (const unsure of [() => answer('{"code":401,"message":"登录已过期"}'), lose, overloaded]) {
    const ticket = await begin(3);
    unsure();
    await askByTicket(result, ticket).catch(() => {});
  }
  // A login that has run out, a lost answer and a busy server say nothing about the outcome, so
  // the ticket stays and the form is sent only once.
  expect(keys).toHaveLength(1);
  // The first round still uses the old ticket. Its refusal ends that one, so the second and third
  // rounds each send a form with a new key: three in all.
  for (const num of [3, 3, 2]) {
    const ticket = await begin(num);
    answer('{"code":500,"message":"库存不足"}');
    await expect(askByTicket(result, ticket)).rejects.toThrow('库存不足');
  }
  expect(new Set(keys).size).toBe(3);
});

test('a login that runs out leaves the key of what got lost, and none of what was refused', async () => {
  const [book, pay] = ['/seat', '/ticket'].map((path) => own<{ time: string }, number>(path, { once: true }));
  const stop = listen('loginEnded', clearUserData);
  lose();
  await ask(book!, { time: '8:00' }).catch(() => {});
  answer('{"code":401,"message":"登录已过期"}');
  await expect(ask(pay!, { time: '8:00' })).rejects.toMatchObject({ needsLogin: true });
  stop();
  // The key of the lost form survives `clearUserData`, as that form may have arrived. The 401
  // means that the other wasn't accepted, so there is nothing to remember.
  expect(Object.keys(getStorageSync('unanswered'))).toEqual(['/seat']);
});

test('nobody is asked about what somebody else has sent, nor sends it for them', async () => {
  const book = own<{ time: string }, number>('/room', { once: true });
  setStorageSync('lastPerson', 1);
  lose();
  await ask(book, { time: '8:00' }).catch(() => {});
  // The server takes its time, and somebody else logs in.
  sent.mockImplementationOnce(async () => {
    // The person changes while the question is on its way. The answer `false` would allow sending
    // the form, but it would then go out in the second person's name.
    setStorageSync('lastPerson', 2);
    return new Response('{"code":200,"data":false}');
  });
  const before = callsSoFar();
  await expect(ask(book, { time: '9:00' })).rejects.toMatchObject({ needsLogin: true });
  expect(callsSoFar()).toBe(before + 1);
  trigger('loggedOut');
  answer('{"code":200,"data":3}');
  expect(await ask(book, { time: '9:00' })).toBe(3);
  // The second person's form goes out straight away, without a question about the first person's.
  expect(last().url).toMatch(/\/room$/);
});

test('a value can stand in the address and in the body', async () => {
  answer('{"code":200,"data":true}');
  // The `+` keeps `id` in the body as well as in the address, while `element` is only in the
  // address.
  await ask(own<{ id: number; element: string }, boolean>('/room?id=:id+&element=:element'), {
    id: 4,
    element: '2',
  });
  expect(last()).toMatchObject({ url: 'http://127.0.0.1/room?id=4&element=2', body: '{"id":4}' });
});

test('a server can have its own way of saying yes, and still say no', async () => {
  const pay = own('/pay', { accepts: (told) => told === '成功' });
  // The text arrives the same with and without JSON quotes, and the usual envelope still counts as
  // a yes. Below, HTTP 500 makes it a no even with the right word.
  for (const yes of ['成功', '"成功"', '{"code":200}']) {
    answer(yes);
    await ask(pay);
  }
  for (const [no, status] of [
    ['积分不足', 200],
    ['{"code":500}', 200],
    ['成功', 500],
  ] as const) {
    answer(no, status);
    await expect(ask(pay)).rejects.toThrow();
  }
});

test('a no has its envelope also where a yes comes without one', async () => {
  const balance = own<void, object>('/balance', { bare: true });
  // Without an envelope, `code` may be an ordinary field: 250 isn't taken for a refusal, and the
  // whole object is returned.
  answer('{"code":250,"sum":5}');
  expect(await ask(balance)).toMatchObject({ sum: 5 });
  answer('{"code":500,"message":"余额查询失败","data":null}');
  await expect(ask(balance)).rejects.toThrow('余额查询失败');
  // The code may also be text, and the words may be in `msg`.
  answer('{"code":"401","msg":"请重新验证身份"}');
  await expect(ask(balance)).rejects.toMatchObject({ needsLogin: true });
});

test('a no can say more than words', async () => {
  answer('{"code":1,"msg":"今天不能再砍了","data":{"error_type":"limit"}}');
  const refused = await ask(mall('a.b')).catch((error: unknown) => error);
  expect(refused).toMatchObject({ message: '今天不能再砍了', data: { error_type: 'limit' } });
  // Without data there is an empty object, so a caller can read a field of it without a check.
  expect(new Refused('').data).toEqual({});
});

test('a yes without words is told as one', async () => {
  // With `worded`, the result is the server's message instead of its data. An empty message is
  // replaced by a general one, so that there is something to show.
  const add = mall<void, string>('cart.add', { worded: true });
  answer('{"code":0,"msg":"","data":null}');
  expect(await ask(add)).toBe('操作成功');
  answer('{"code":0,"msg":"已加入购物车"}');
  expect(await ask(add)).toBe('已加入购物车');
});

test('a thing that was asked for by its id, and is in no answer, is gone', async () => {
  // A text in `gone` is about the data as a whole; an object names the field that has to be there.
  // `null`, an empty object, an empty list and an empty text all count as missing.
  const goods = own<{ id: number }, { id: number }>('/goods/one', { gone: '该商品已下架' });
  const article = mall<void, { article: object }>('article.one', { gone: { article: '文章不存在' } });
  for (const data of ['null', '{}', '[]', '""']) {
    answer(`{"code":200,"data":${data}}`);
    await expect(ask(goods, { id: 7 })).rejects.toMatchObject({ message: '该商品已下架', forGood: true });
    answer(`{"code":0,"data":{"article":${data}}}`);
    await expect(ask(article)).rejects.toThrow('文章不存在');
  }
  answer('{"code":200,"data":{"id":7}}');
  expect(await ask(goods, { id: 7 })).toEqual({ id: 7 });
});
