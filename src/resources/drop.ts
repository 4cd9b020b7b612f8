import { api } from '@/core/api';
import { JSON_BODY, request, type Answer } from '@/core/request';

/** What is dropped at the smart bins, by its code in the records. */
const kinds = ['可回收垃圾', '有害垃圾', '厨余垃圾', '其他垃圾'];

/** Codes this app doesn't know are other waste. */
export const dropKind = (code: number | string) => kinds[Number(code)] ?? kinds[3]!;

async function figure<T>(url: string) {
  const { code, message, data } = await request<Answer<T>>({ url });
  if (code !== 200) throw message;
  return data;
}

/** The resident's place among all by points; a text when they have none. */
export const askRanking = () => figure<number | '暂未排行'>(api.rubbisnum.personRankingNumber);

export const countDrops = () => figure<number>(api.rubbisnum.launchNum);

export const pointsTotal = async (userId?: number) => {
  const { integral } = await request<{ integral: number }>({
    ...{ url: api.jf.getpersonalnum, method: 'get', data: { userId }, header: JSON_BODY },
  });
  return integral;
};
