import { api } from '@/core/api';
import { JSON_BODY, accepted, request, type Answer } from '@/core/request';

/** What is dropped at the smart bins, by its code in the records. */
const kinds = ['可回收垃圾', '有害垃圾', '厨余垃圾', '其他垃圾'];

/** Codes this app doesn't know are other waste. */
export const dropKind = (code: number | string) => kinds[Number(code)] ?? kinds[3]!;

const figure = async <T>(url: string) => accepted(await request<Answer<T>>({ url }));

/** The resident's place among all by points; a text when they have none. */
export const askRanking = () => figure<number | '暂未排行'>(api.rubbisnum.personRankingNumber);

export const countDrops = () => figure<number>(api.rubbisnum.launchNum);

export const pointsTotal = async (userId?: number) => {
  const { integral } = await request<{ integral: number }>({
    ...{ url: api.jf.getpersonalnum, method: 'get', data: { userId }, header: JSON_BODY },
  });
  return integral;
};
