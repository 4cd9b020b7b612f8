import { own } from '../base/call';

/** A change of a user's points; `info` is the reason. */
export interface PointRecord {
  info: string;
  num: number;
  time: string | number;
}

/** The `info` of purchases contains this word. */
const SPENT = '购买';

/** A change with its sign: records of purchases may lack the minus, all others have it if points were lost. */
export const signedPoints = ({ info, num }: PointRecord) => (info.includes(SPENT) && num > 0 ? -num : num);

/** "+12", "-5" */
export const pointsText = (num: number) => (num < 0 ? `${num}` : `+${num}`);

/** The user's records, oldest first. Use `signedPoints` for their numbers. */
export const pointRecords = own<{ userId: number }, { content?: PointRecord[] }>(
  '/api/integral/integralRecode',
  {
    method: 'GET',
    bare: true,
  },
);

/** The records of the whole household, newest first and with their signs. */
export const familyPointRecords = own<{ userId: number }, { content?: PointRecord[] }>(
  '/api/integral/integralRecode/family',
  {
    method: 'GET',
    bare: true,
  },
);

/** The points of the whole household; null counts as 0. */
export const familyPoints = own<{ userId: number }, number | null>('/api/integral/getFamilyPoint');

/**
 * The points of the user with this `id`, and of their household, in the only record of `list`. Both are 0 without an
 * `id`. The other values of the request are fixed.
 */
export const pointsSummary = own<
  { page: 1; size: 10; id: number | ''; getType: null; sort: 0 },
  { list: { userPoint?: number; familyPoint?: number }[] }
>('/rubbisnum/getPoint');

/** How points are earned and spent, as rich text. */
export const pointRules = own<void, { rule: string }[]>('/web/usersystempointsrule/get', { sends: 'form' });

/** A user in the ranking by points. */
export interface TopPerson {
  /** The user's picture; null if they have none. */
  head: string | null;
  name: string;
  num: number;
}

/** The users of a community with the most points. */
export const topOf = own<{ housingId: number; page: number; size: number }, TopPerson[]>('/screen/getTop', {
  method: 'GET',
});

/** The resident's rank in their community by points; "暂未排行" for users without a home there. */
export const myRanking = own<void, number | '暂未排行'>('/rubbisnum/rankingNumber', {
  sends: 'form',
});
/** Whether the answer is a rank; some servers send it as a text. */
export const isRank = (ranking?: number | string | null) => Number(ranking) > 0;

/** The user's points; `integral` may be missing if there are none. */
export const pointsTotal = own<{ userId: number }, { integral?: number }>('/api/integral/vornIntegral', {
  method: 'GET',
  bare: true,
});
