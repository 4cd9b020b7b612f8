import { own, upload } from '../base/call';

/** The four kinds of household waste, in the order of the server's codes. */
export const categories = ['可回收', '有害', '厨余', '其他'] as const;

/** In place of a kind of waste, if the server doesn't know it. */
export const UNKNOWN = '暂时无法辨别';

/** The suffix of an item's name: "（可回收）" */
export const categorySuffix = (code: number) => `（${categories[code] ?? UNKNOWN}）`;

const suffixes = new RegExp(`（(${[...categories, UNKNOWN].join('|')})）$`);
/** An item's name without the suffix for its category. */
export const withoutCategory = (name: string) => name.replace(suffixes, '').trim();

/** An item found by its name, with instructions for throwing it away. */
export interface FoundItem {
  name: string;
  /** The position of its kind of waste in `categories`. */
  type: number;
  /** The instructions: about this kind of waste, what else belongs to it, and how to throw it away. */
  explain: string;
  contain: string;
  tip: string;
}

/** An item recognised in a photo. */
export interface SeenItem {
  name: string;
  /** The position of its kind of waste in `categories`, and the instructions. */
  lajitype: number;
  lajitip: string;
}

/** A question of the quiz: which kind of waste is this item? `type` is the answer's position in `categories`. */
export interface Question {
  name: string;
  type: number;
}

/** `code` is 200 for results, 250 for none; with any other code `msg` tells the error. */
export interface SortingAnswer<T> {
  code: number;
  msg: string;
  newslist?: T[];
}

/** An item in the results of both searches; its guidance page gets the same record. */
export interface SortingEntry {
  /** The name with its category: "电池（有害）" */
  name: string;
  /** The name alone, and the category alone: "电池", "（有害）" */
  lajitipname: string;
  lajiType: string;
  /** If `type` is "string", a single tip; if it is "object", a JSON list of tips. */
  text: string;
  type: 'string' | 'object';
  /** The position in `categories`. */
  category: number;
}

/** If `tips` is undefined, `text` becomes "null", which the guidance page ignores. */
const createEntry = (name: string, category: number, tips: unknown): SortingEntry => ({
  name: name + categorySuffix(category),
  lajitipname: name,
  lajiType: categorySuffix(category),
  text: typeof tips === 'string' ? tips : JSON.stringify(tips ?? null),
  type: typeof tips === 'string' ? 'string' : 'object',
  category,
});

/** A server's answer with its items as `SortingEntry`. */
const searchResult = <T>({ code, msg, newslist }: SortingAnswer<T>, toEntry: (item: T) => SortingEntry) => ({
  code,
  msg,
  entries: code === 200 ? (newslist ?? []).map(toEntry) : [],
});

/** The result of a search, by name or by photo. */
export type Recognition = ReturnType<typeof searchResult>;

/** Searches items by their name (`rubbish`). */
export const searchItems = own<{ rubbish: string }, SortingAnswer<FoundItem>>('/shooting/rubbish', {
  sends: 'form',
  bare: true,
  changes: false,
});
/** Converts the answer of `searchItems`. */
export const foundEntries = (answer: SortingAnswer<FoundItem>) =>
  searchResult(answer, ({ name, type, explain, contain, tip }) =>
    createEntry(name, type, [explain, contain, tip].filter(Boolean)),
  );

/** Recognises the items in a photo. The double slash is a part of the server's path. */
export const recognisePhoto = upload<SortingAnswer<SeenItem>>('/shooting//upload', { changes: false });
/** Converts the answer of `recognisePhoto`. */
export const seenEntries = (answer: SortingAnswer<SeenItem>) =>
  searchResult(answer, ({ name, lajitype, lajitip }) => createEntry(name, lajitype, lajitip));

/** The number of questions in a round of the quiz. */
export const QUIZ_ROUND = 5;

/** Answers a random question, in a list: a round needs several requests. */
export const quizQuestions = own<void, SortingAnswer<Question>>('/shooting/choice', {
  sends: 'form',
  bare: true,
});
