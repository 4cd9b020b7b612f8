import { own } from '../base/call';

/** A change of somebody's points. What was bought with them says "购买". */
export interface PointRecord {
  info: string;
  num: number;
  time: string | number;
}

const SPENT = '购买';

/** A change with its sign. Records may come without: what was bought says so, a drop may have cost. */
export const signedPoints = ({ info, num }: PointRecord) => (info.includes(SPENT) && num > 0 ? -num : num);

/** "+12", "-5" */
export const pointsText = (num: number) => (num < 0 ? `${num}` : `+${num}`);

/** The caller's points, oldest first and without a sign; below 0 where a drop has cost some. */
export const pointRecords = own<{ userId: number }, { content?: PointRecord[] }>(
  '/api/integral/integralRecode',
  {
    method: 'GET',
    bare: true,
  },
);

/** The same of the whole household, newest first and with their signs. */
export const familyPointRecords = own<{ userId: number }, { content?: PointRecord[] }>(
  '/api/integral/integralRecode/family',
  {
    method: 'GET',
    bare: true,
  },
);

export const familyPoints = own<{ userId: number }, number | null>('/api/integral/getFamilyPoint');

/** What somebody and their household have; zeros without an id. */
export const pointsSummary = own<
  { page: 1; size: 10; id: number | ''; getType: null; sort: 0 },
  { list: { userPoint?: number; familyPoint?: number }[] }
>('/rubbisnum/getPoint');

/** How points are earned and spent, as rich text. */
export const pointRules = own<void, { rule: string }[]>('/web/usersystempointsrule/get', { sends: 'form' });

/** One place of the ranking. */
export interface TopPerson {
  head: string | null;
  name: string;
  num: number;
}

/** The best of a community. */
export const topOf = own<{ housingId: number; page: number; size: number }, TopPerson[]>('/screen/getTop', {
  method: 'GET',
});

/** The resident's place in their community by points; a text when they have no home there. */
export const myRanking = own<void, number | '暂未排行'>('/rubbisnum/rankingNumber', {
  sends: 'form',
});
/** Whether that is a place, which some servers write as a text, too. */
export const isPlace = (ranking?: number | string | null) => Number(ranking) > 0;

/** The points that the caller has, if any. */
export const pointsTotal = own<{ userId: number }, { integral?: number }>('/api/integral/vornIntegral', {
  method: 'GET',
  bare: true,
});
