import { own, upload } from '../base/call';

/** The four kinds of household waste; each one's place is its code on the server. */
export const categories = ['可回收', '有害', '厨余', '其他'] as const;

export const UNKNOWN = '暂时无法辨别';

/** What is shown after an item's name: "（可回收）" */
export const categorySuffix = (code: number) => `（${categories[code] ?? UNKNOWN}）`;

const suffixes = new RegExp(`（(${[...categories, UNKNOWN].join('|')})）$`);
/** An item's name as a person would type it. */
export const withoutCategory = (name: string) => name.replace(suffixes, '').trim();

/** An item that was found by its name, with what to know about throwing it away. */
export interface FoundItem {
  name: string;
  type: number;
  explain: string;
  contain: string;
  tip: string;
}

/** An item that was recognised in a photo. */
export interface SeenItem {
  name: string;
  lajitype: number;
  lajitip: string;
}

export interface Question {
  name: string;
  type: number;
}

/** 200: found, 250: nothing found; any other code tells in `msg` what went wrong. */
export interface SortingAnswer<T> {
  code: number;
  msg: string;
  newslist?: T[];
}

/** An item as both searches list it, and as its guidance page takes it. */
export interface SortingEntry {
  /** With its category. */
  name: string;
  lajitipname: string;
  lajiType: string;
  /** One more tip, or a JSON list of tips, as `type` says. */
  text: string;
  type: 'string' | 'object';
  category: number;
}

const entry = (name: string, category: number, tips: unknown): SortingEntry => ({
  name: name + categorySuffix(category),
  lajitipname: name,
  lajiType: categorySuffix(category),
  text: typeof tips === 'string' ? tips : JSON.stringify(tips ?? null),
  type: typeof tips === 'string' ? 'string' : 'object',
  category,
});

const listed = <T>({ code, msg, newslist }: SortingAnswer<T>, toEntry: (item: T) => SortingEntry) => ({
  code,
  msg,
  entries: code === 200 ? (newslist ?? []).map(toEntry) : [],
});

export type Recognition = ReturnType<typeof listed>;

export const searchItems = own<{ rubbish: string }, SortingAnswer<FoundItem>>('/shooting/rubbish', {
  sends: 'form',
  bare: true,
  changes: false,
});
export const foundEntries = (answer: SortingAnswer<FoundItem>) =>
  listed(answer, ({ name, type, explain, contain, tip }) =>
    entry(name, type, [explain, contain, tip].filter(Boolean)),
  );

export const recognisePhoto = upload<SortingAnswer<SeenItem>>('/shooting//upload', { changes: false });
export const seenEntries = (answer: SortingAnswer<SeenItem>) =>
  listed(answer, ({ name, lajitype, lajitip }) => entry(name, lajitype, lajitip));

/** How many questions a round of the quiz has. */
export const QUIZ_ROUND = 5;

/** Questions for the quiz. */
export const quizQuestions = own<void, SortingAnswer<Question>>('/shooting/choice', {
  sends: 'form',
  bare: true,
});
