import { accountByPhone, newAccount, newSession } from '../server/base/accounts';
import { ownServer } from '../server/base/answer';

/** Somebody who asks the own server, without the app; what is refused answers with its reason. */
export function person(phone: string) {
  const id = accountByPhone(phone)?.id ?? newAccount(phone);
  const headers = { token: newSession(id), 'content-type': 'application/json' };
  return {
    id,
    async ask(path: string, data?: object, method = data ? 'POST' : 'GET') {
      const body = data && JSON.stringify(data);
      const answer = await ownServer.request(path, { method, headers, body });
      const told = await answer.json();
      return answer.ok ? (told.data ?? told) : told.message;
    },
  };
}
