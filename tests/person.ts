import { inFull } from './inFull';
import { accountByPhone, newAccount, newSession } from '../server/base/accountRecords';
import { mallServer, ownServer } from '../server/base/answer';
import { rows } from '../server/base/database';
import { newcomerName } from '@/resources/account/account';
import type { Call } from '@/resources/base/call';

/**
 * Asks the mall, as the app does; what is refused answers with its reason. Without a token it is a visitor, and with that
 * of an office somebody who works there; `sharer` is whose link has led them here.
 */
export async function askMall<Asked>(
  call: Call<Asked, unknown>,
  asked: Asked | Partial<NoInfer<Asked>>,
  token = '',
  sharer = '',
) {
  const said = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value));
  const values = new URLSearchParams(
    Object.entries(inFull(call.path, Object(asked) as object)).map(([key, value]) => [key, said(value)]),
  );
  const headers = { 'X-Access-Token': token, 'Mch-Access-Token': token, 'X-User-Id': sharer };
  const route = `/web/index.php?r=${call.path}`;
  const answer = await (call.method === 'GET'
    ? mallServer.request(`${route}&${values}`, { headers })
    : mallServer.request(route, { method: 'POST', headers, body: values }));
  const { data, msg } = await answer.json();
  return data ?? msg;
}

/** Somebody who asks the own server, without the app; what is refused answers with its reason. */
export function person(phone: string) {
  const id = accountByPhone(phone)?.id ?? newAccount(phone, newcomerName(phone));
  const token = newSession(id);
  const headers = { token, 'content-type': 'application/json' };
  return {
    id,
    /** What has come into their message centre, the oldest first. */
    heard: () =>
      rows<{ content: string }>('SELECT content FROM notices WHERE account = ? ORDER BY id', id).map(
        ({ content }) => content,
      ),
    askMall: <Asked>(call: Call<Asked, unknown>, asked: Asked | Partial<NoInfer<Asked>>, sharer?: string) =>
      askMall(call, asked, token, sharer),
    async ask(path: string, data?: object, method = data ? 'POST' : 'GET') {
      const said = Array.isArray(data) ? data : inFull(path, data);
      const body = data && JSON.stringify(said);
      const answer = await ownServer.request(path, { method, headers, body });
      const told = await answer.json();
      return answer.ok ? (told.data ?? told) : told.message;
    },
  };
}
