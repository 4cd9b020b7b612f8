import * as v from 'valibot';
import { shopOf } from '../goods/shops';
import { shopChats } from '../seeds/shopChats';
import { answerAll, ownServer } from '../../base/answer';
import { escapeHtml } from '../../base/markup';
import { id } from '../../base/shapes';
import { readDocument, webPage } from '../../base/webPages';
import { customerService } from '@/resources/mall/pages/service';

/** Each shop has its own chat. */
answerAll(customerService, v.object({ id: id() }), ({ asked }) => ({
  url: `/service/chat?groupid=${asked.id}`,
}));

/** The page of a shop's chat; undefined for shops that use the app's own service. */
function chatOf(shop: number) {
  const chat = shopChats[shop];
  if (!chat) return undefined;
  const questions = chat.questions.map(
    ([asked, told], at) =>
      `<details${at ? '' : ' open'}><summary>${escapeHtml(asked)}</summary><p>${escapeHtml(told)}</p></details>`,
  );
  return `<h1>${escapeHtml(shopOf(shop).name)}</h1><p class="date">${chat.hours}</p>
    <p class="said">${escapeHtml(chat.greeting)}</p>${questions.join('')}`;
}

ownServer.get('/service/chat', (c) =>
  c.html(webPage(chatOf(Number(c.req.query('groupid'))) ?? readDocument('chat'))),
);
