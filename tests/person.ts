import { inFull } from './inFull';
import { accountByPhone, newAccount, newSession } from '../server/base/accountRecords';
import { mallServer, ownServer } from '../server/base/answer';
import { rows } from '../server/base/database';
import { newcomerName } from '@/resources/account/account';
import type { Call } from '@/resources/base/call';

/**
 * Sends a request to the mall, as the app does. Answers the data, or the message of a refusal. `token` is a user's
 * login or that of a shop's office, empty for a visitor; `sharer` is the id of the user whose link the client has
 * followed.
 */
export async function askMall<Asked>(
  call: Call<Asked, unknown>,
  form: Asked | Partial<NoInfer<Asked>>,
  token = '',
  sharer = '',
) {
  const asText = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value));
  const values = new URLSearchParams(
    Object.entries(inFull(call.path, Object(form) as object)).map(([key, value]) => [key, asText(value)]),
  );
  const headers = { 'X-Access-Token': token, 'Mch-Access-Token': token, 'X-User-Id': sharer };
  const route = `/web/index.php?r=${call.path}`;
  const answer = await (call.method === 'GET'
    ? mallServer.request(`${route}&${values}`, { headers })
    : mallServer.request(route, { method: 'POST', headers, body: values }));
  const { data, msg } = await answer.json();
  return data ?? msg;
}

/** A user, registered if necessary, who sends requests without the app. Refusals are answered with their messages. */
export function person(phone: string) {
  const id = accountByPhone(phone)?.id ?? newAccount(phone, newcomerName(phone));
  const token = newSession(id);
  const headers = { token, 'content-type': 'application/json' };
  return {
    id,
    /** The texts of the user's notices, oldest first. */
    heard: () =>
      rows<{ content: string }>('SELECT content FROM notices WHERE account = ? ORDER BY id', id).map(
        ({ content }) => content,
      ),
    askMall: <Asked>(call: Call<Asked, unknown>, form: Asked | Partial<NoInfer<Asked>>, sharer?: string) =>
      askMall(call, form, token, sharer),
    /** Sends a request to the own server. */
    async ask(path: string, data?: object, method = data ? 'POST' : 'GET') {
      const values = Array.isArray(data) ? data : inFull(path, data);
      const body = data && JSON.stringify(values);
      const answer = await ownServer.request(path, { method, headers, body });
      const result = await answer.json();
      return answer.ok ? (result.data ?? result) : result.message;
    },
  };
}
