import { createHash, randomInt } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { kinds, samplePictures } from './items';
import { Bare, open, Refusal, type Call } from '../base/own';
import { settings } from '../base/settings';
import { readPicture } from '../base/uploads';
import type { FoundItem, Question, SeenItem, SortingAnswer } from '@/resources/recycling/sorting';

interface Item {
  names: string[];
  kind: (typeof kinds)[number];
}

const items = kinds.flatMap((kind) =>
  kind.items.split(' ').map((names): Item => ({ names: names.split('='), kind })),
);

const small =
  /\p{P}|\s|(是|属于|算)?(什么|哪种|哪类|啥)垃圾|(应该|要)?(怎么|如何)(扔|丢|分类|处理|投放)|[呢吗啊]$/gu;

/** A "茶叶罐" holds tea and is none. */
const vessel = /[瓶罐盒袋箱桶杯盆]子?$/;

/** How well a name answers what was asked for: 1 is the name itself, 0 something else. */
function likeness(asked: string, name: string) {
  if (asked === name) return 1;
  const [short, long] = asked.length < name.length ? [asked, name] : [name, asked];
  const share = short.length / long.length;
  if (name.includes(asked)) return 0.6 + 0.3 * share;
  // What a thing is stands last in its name: a "塑料饭盒" is a kind of "饭盒".
  if (name.length > 1 && asked.endsWith(name)) return 0.6 + 0.25 * share;
  if (name.length > 1 && asked.includes(name))
    return vessel.test(asked) && !vessel.test(name) ? 0 : 0.5 + 0.25 * share;
  const common = [...short].filter((letter) => long.includes(letter)).length / long.length;
  return common >= 0.75 ? common / 2 : 0;
}

const MOST = 12;

/** Items that go by this name or a similar one, the best match first. */
export function findItems(words: string) {
  const asked = words.toLowerCase().replace(small, '');
  if (!asked) return [];
  // "破碗" and "用坏了的碗" ask for a "碗".
  const ways = [asked, asked.replace(/^(.*的|[破坏旧废烂])/, '') || asked];
  const found = items.map(({ names, kind }) => {
    const scores = names.map((name) => Math.max(...ways.map((way) => likeness(way, name.toLowerCase()))));
    const score = Math.max(...scores);
    return { score, name: names[scores.indexOf(score)]!, kind };
  });
  return (
    found
      .sort((one, other) => other.score - one.score)
      // Beside a match a guess is of no use.
      .filter(({ score }, _, [best]) => score > best!.score / 2)
      .slice(0, MOST)
  );
}

const answer = <T>(newslist: T[], nothing = '数据为空'): SortingAnswer<T> =>
  newslist.length ? { code: 200, msg: '成功', newslist } : { code: 250, msg: nothing, newslist };

/** These answer with HTTP 200 whatever happens; their own code tells it. */
function shooting(path: string, handle: (call: Call) => unknown) {
  open(`/shooting/${path}`, async (call) => {
    try {
      return new Bare(await handle(call));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return new Bare({ code: error.status, msg: error.message, newslist: [] });
    }
  });
}

shooting('rubbish', ({ body }) =>
  answer(
    findItems(String(body.rubbish ?? '')).map(({ name, kind }): FoundItem => {
      const { type, explain, contain, tip } = kind;
      return { name, type, explain, contain, tip };
    }),
  ),
);

const hash = (bytes: Uint8Array) => createHash('sha1').update(bytes).digest('hex');
let samples: Map<string, string[]> | undefined;

function readSamples() {
  const folder = join(import.meta.dirname, '../../public/images/items');
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((file) => file.isFile());
  return new Map(
    files.map(({ parentPath, name }) => [
      hash(readFileSync(join(parentPath, name))),
      samplePictures[name.replace('.png', '')]?.split(' ') ?? [],
    ]),
  );
}

/** What a photo shows, the likeliest first. */
async function recognise(bytes: Uint8Array<ArrayBuffer>): Promise<string[]> {
  if (!settings.recogniser) {
    samples ??= readSamples();
    return samples.get(hash(bytes)) ?? [];
  }
  try {
    const reply = await fetch(settings.recogniser, { method: 'POST', body: bytes });
    const names = await reply.json();
    if (reply.ok && Array.isArray(names)) return names.map(String);
    console.error(`The recogniser answered ${reply.status}: ${JSON.stringify(names)}`);
  } catch (error) {
    console.error('The recogniser is out of reach:', error);
  }
  throw new Refusal('图片识别暂时不可用，请稍后重试');
}

const UNKNOWN = { type: 4, tip: '还不知道它怎么分类，请咨询小区的分类指导员。' };

shooting('/upload', async ({ body }) => {
  const { bytes } = await readPicture(body.file);
  const names = await recognise(bytes);
  const seen = names.map((name): SeenItem => {
    const { type, tip } = findItems(name)[0]?.kind ?? UNKNOWN;
    return { name, lajitype: type, lajitip: tip };
  });
  return answer(seen, settings.recogniser ? '没有认出照片里的物品' : '没有认出来，本机只认识示例图片');
});

// Whoever was asked last waits longest: questions that come at once, or in a row, are all different.
const deck = [...items];

shooting('choice', () => {
  const [item] = deck.splice(randomInt(deck.length >> 1), 1);
  deck.push(item!);
  return answer<Question>([{ name: item!.names[0]!, type: item!.kind.type }]);
});
