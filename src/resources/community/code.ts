import { api } from '@/core/api';
import { JSON_BODY, request, type Answer } from '@/core/request';

/** A short code that stands for the resident for a while. */
export const temporaryCode = async () =>
  (await request<Answer<string>>({ url: api.code.getCode, header: JSON_BODY })).data;

/** Whether residents may use their codes at the moment. */
export async function codesOpen() {
  const answer = await request<Answer<{ controlCode: string }[]>>({ url: api.hide.hideFunc, quiet: true });
  return answer.data[0]?.controlCode === '1';
}
