/*
 * Checks the search by name, the quiz and the photo recognition, the latter two through the
 * server. The photo tests depend on their order: the first needs `settings.recogniser` to be
 * unset, so that photos are compared with the samples, while the last one sets it and replaces
 * `fetch` for the rest of the file.
 */
import { expect, test, vi } from 'vitest';
import { kinds } from './sortingItems';
import { ownServer } from '../base/answer';
import { settings } from '../base/settings';
import { findItems } from './sorting';
import { categories, type Question, type SortingAnswer } from '@/resources/recycling/sorting';

// The rows cover fillers, word endings, letter case and partial names. For "喝完的矿泉水瓶子", the part up
// to "的" is dropped; "矿泉水瓶" then has 4 of the 5 remaining letters, which scores 0.5 + 0.25 × 0.8 =
// 0.7.
test.each([
  ['电池', '电池', '有害'],
  ['大棒骨', '大棒骨', '其他'],
  ['香蕉皮怎么扔？', '香蕉皮', '厨余'],
  ['喝完的矿泉水瓶子', '矿泉水瓶', '可回收'],
  ['用坏了的锅', '锅', '可回收'],
  ['废报纸', '报纸', '可回收'],
  ['奶茶杯子是什么垃圾', '奶茶杯子', '其他'],
  ['碗是什么垃圾呢？', '碗', '其他'],
  ['ct片', 'CT片', '有害'],
  ['方便面盒子', '方便面盒', '其他'],
  ['骨头', '鸡骨头', '厨余'],
])('%s finds %s first', (asked, name, category) => {
  const [best] = findItems(asked);
  expect([best?.name, categories[best!.kind.type]]).toEqual([name, category]);
});

// The first three are empty once spaces and punctuation are removed. The others must score 0 with
// every name.
test.each(['', '  ', '？', 'xyz', '宇宙飞船', '鱼食罐'])('%j finds nothing', (asked) =>
  expect(findItems(asked)).toEqual([]),
);

test('each name belongs to only one item', () => {
  const names = kinds.flatMap(({ items }) => items.split(/[ =]/));
  // `indexOf` finds the first place of a name, so only repetitions remain in the list.
  expect(names.filter((name, at) => names.indexOf(name) !== at)).toEqual([]);
});

test('questions requested at the same time are all different', async () => {
  // The draws are random, so one round could pass by luck. A drawn item moves to the end of the
  // deck, out of the half from which the next ones are drawn.
  for (let quiz = 0; quiz < 50; quiz++) {
    const answers = Array.from({ length: 5 }, async () => {
      const reply = await ownServer.request('/shooting/choice', { method: 'POST' });
      const { newslist } = (await reply.json()) as SortingAnswer<Question>;
      return newslist![0]!.name;
    });
    expect(new Set(await Promise.all(answers)).size).toBe(5);
  }
});

// The code in the body tells the result, while the HTTP status stays 200. A file name ending in
// ".png" doesn't make a text a picture; a picture that matches no sample gives an empty list,
// hence 250.
test.each([
  ['nothing', '', 400],
  ['a text', new File(['hello'], 'a.png'), 400],
  ['an unknown picture', new File([Buffer.from('89504e470d0a', 'hex')], 'a.png'), 250],
])('a recognition request with %s instead of a photo is answered with a message', async (_, file, code) => {
  const body = new FormData();
  body.set('file', file);
  const reply = await ownServer.request('/shooting//upload', { method: 'POST', body });
  expect(reply.status).toBe(200);
  expect(await reply.json()).toMatchObject({ code, msg: expect.stringMatching(/\S/), newslist: [] });
});

test('the names that an external recogniser answers are sorted here', async () => {
  const picture = new File([Buffer.from('89504e470d0a', 'hex')], 'a.png');
  async function upload(reply: () => Promise<Response>) {
    vi.spyOn(globalThis, 'fetch').mockImplementation(reply);
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const body = new FormData();
    body.set('file', picture);
    return (await ownServer.request('/shooting//upload', { method: 'POST', body })).json();
  }
  settings.recogniser = 'http://recogniser.test';
  expect(await upload(async () => Response.json(['易拉罐', '外星石头']))).toMatchObject({
    code: 200,
    newslist: [
      { name: '易拉罐', lajitype: 0 },
      { name: '外星石头', lajitype: 4 },
    ],
  });
  const failed = { code: 400, msg: '图片识别暂时不可用，请稍后重试' };
  // The body "busy" isn't JSON, so reading it throws before the status is looked at. It ends in
  // the same message as a refused connection.
  expect(await upload(async () => new Response('busy', { status: 503 }))).toMatchObject(failed);
  expect(await upload(() => Promise.reject(new Error('refused')))).toMatchObject(failed);
});
