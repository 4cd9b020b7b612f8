import { createHash, randomInt } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { kinds, samplePictures } from './sortingItems';
import { answerAll, Refusal } from '../base/answer';
import { settings } from '../base/settings';
import { text } from '../base/shapes';
import { readPicture } from '../base/upload';
import {
  quizQuestions,
  recognisePhoto,
  searchItems,
  type SeenItem,
  type SortingAnswer,
} from '@/resources/recycling/sorting';

/** An item of household waste with all its names, and the kind of waste that it is. */
interface Item {
  names: string[];
  kind: (typeof kinds)[number];
}

// In `kinds`, spaces separate the items, and "=" the names of one item: "报纸=旧报纸 书本=旧书".
const items = kinds.flatMap((kind) =>
  kind.items.split(' ').map((names): Item => ({ names: names.split('='), kind })),
);

/** Punctuation, and phrases such as "是什么垃圾" ("what kind of waste is"): they are removed from a searched text. */
const fillers =
  /\p{P}|\s|(是|属于|算)?(什么|哪种|哪类|啥)垃圾|(应该|要)?(怎么|如何)(扔|丢|分类|处理|投放)|[呢吗啊](?=\p{P}*$)/gu;

/** Names of containers: a "茶叶罐" (tea tin) holds tea, but isn't tea. */
const container = /[瓶罐盒袋箱桶杯盆]子?$/;

/**
 * How well an item's name matches the searched one, from 0 (something else) to 1 (the same). If one name contains the
 * other, the result is above 0.5, and higher the closer their lengths are; but a container is something else than its
 * content. If neither contains the other, but they share at least three quarters of their letters, the result is 0.5 at
 * most.
 */
function similarity(asked: string, name: string) {
  if (asked === name) return 1;
  const [short, long] = asked.length < name.length ? [asked, name] : [name, asked];
  const lengthRatio = short.length / long.length;
  if (name.includes(asked)) return 0.6 + 0.3 * lengthRatio;
  // The end of a name says what a thing is: a "塑料饭盒" is a kind of "饭盒".
  if (name.length > 1 && asked.endsWith(name)) return 0.6 + 0.25 * lengthRatio;
  if (name.length > 1 && asked.includes(name))
    return container.test(asked) && !container.test(name) ? 0 : 0.5 + 0.25 * lengthRatio;
  const sharedLetters = [...short].filter((letter) => long.includes(letter));
  const sharedRatio = sharedLetters.length / long.length;
  return sharedRatio >= 0.75 ? sharedRatio / 2 : 0;
}

const MAX_RESULTS = 12;

/** Items with this name or a similar one, the best match first. */
export function findItems(words: string) {
  const asked = words.toLowerCase().replace(fillers, '');
  if (!asked) return [];
  // "破碗" and "用坏了的碗" (broken bowls) also find a "碗" (bowl).
  const variants = [asked, asked.replace(/^(.*的|[破坏旧废烂])/, '') || asked];
  const found = items.map(({ names, kind }) => {
    const scores = names.map((name) =>
      Math.max(...variants.map((variant) => similarity(variant, name.toLowerCase()))),
    );
    const score = Math.max(...scores);
    return { score, name: names[scores.indexOf(score)]!, kind };
  });
  return (
    found
      .sort((one, other) => other.score - one.score)
      // Drops guesses that match much worse than the best one.
      .filter(({ score }, _, [best]) => score > best!.score / 2)
      .slice(0, MAX_RESULTS)
  );
}

/** The format of all answers about sorting. Its code is 250 for an empty list. */
const answerList = <T>(newslist: T[], emptyMessage = '数据为空'): SortingAnswer<T> =>
  newslist.length ? { code: 200, msg: '成功', newslist } : { code: 250, msg: emptyMessage, newslist };

/** A refusal in the format of `answerList`, with the HTTP status as its code: the photo recognition sends it so. */
const refusalAnswer = (error: unknown) => {
  if (!(error instanceof Refusal)) throw error;
  return { code: error.status, msg: error.message, newslist: [] };
};

/** Searches items by their name (`rubbish`). */
answerAll(searchItems, v.object({ rubbish: text() }), ({ asked }) =>
  answerList(
    findItems(asked.rubbish).map(({ name, kind: { type, explain, contain, tip } }) => {
      return { name, type, explain, contain, tip };
    }),
  ),
);

const hash = (bytes: Uint8Array) => createHash('sha1').update(bytes).digest('hex');
/** What the sample photos show, by the hash of their files. */
let samples: Map<string, string[]> | undefined;

function readSamples() {
  const folder = join(import.meta.dirname, '../images/items');
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((file) => file.isFile());
  return new Map(
    files.map(({ parentPath, name }) => [
      hash(readFileSync(join(parentPath, name))),
      samplePictures[name.replace('.png', '')]?.split(' ') ?? [],
    ]),
  );
}

/** The names of the things that a photo shows, the likeliest first. */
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

/** The answer for things that match no item. Type 4 means "unknown": the kinds of waste have the types 0 to 3. */
const UNKNOWN = { type: 4, tip: '还不知道它怎么分类，请咨询小区的分类指导员。' };

async function recognisePicture(file: unknown) {
  const { bytes } = await readPicture(file);
  const seen = (await recognise(bytes)).map((name): SeenItem => {
    const { type, tip } = findItems(name)[0]?.kind ?? UNKNOWN;
    return { name, lajitype: type, lajitip: tip };
  });
  return answerList(seen, settings.recogniser ? '没有认出照片里的物品' : '没有认出来，本机只认识示例图片');
}

answerAll(recognisePhoto, v.object({ file: v.unknown() }), ({ asked }) =>
  recognisePicture(asked.file).catch(refusalAnswer),
);

// All items as questions of the quiz. Each question is drawn from the first half, and then moves to the end: it comes
// again only after many others.
const deck = [...items];

answerAll(quizQuestions, () => {
  const [item] = deck.splice(randomInt(deck.length >> 1), 1);
  deck.push(item!);
  return answerList([{ name: item!.names[0]!, type: item!.kind.type }]);
});
