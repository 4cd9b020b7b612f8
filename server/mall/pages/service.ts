import * as v from 'valibot';
import { shopOf } from '../goods/shops';
import { shopChats } from '../seeds/shopChats';
import { answerAll, ownServer } from '../../base/answer';
import { escapeHtml } from '../../base/markup';
import { id } from '../../base/shapes';
import { readDocument, webPage } from '../../base/webPages';
import { customerService } from '@/resources/mall/pages/service';

// The customer service of the mall's shops: a web page that stands in for a real chat, with a greeting and frequent
// questions.

/** Answers the address of a shop's chat; `id` is the shop. */
answerAll(customerService, v.object({ id: id() }), ({ asked }) => ({
  url: `/service/chat?groupid=${asked.id}`,
}));

/** The content of a shop's own chat page, as HTML; undefined for shops without one. */
function chatPageOf(shop: number) {
  const chat = shopChats[shop];
  if (!chat) return undefined;
  const questions = chat.questions.map(
    ([question, reply], index) =>
      `<details${index ? '' : ' open'}><summary>${escapeHtml(question)}</summary><p>${escapeHtml(reply)}</p></details>`,
  );
  return `<h1>${escapeHtml(shopOf(shop).name)}</h1><p class="date">${chat.hours}</p>
    <p class="said">${escapeHtml(chat.greeting)}</p>${questions.join('')}`;
}

// Shops without a chat page of their own share the app's.
ownServer.get('/service/chat', (c) =>
  c.html(webPage(chatPageOf(Number(c.req.query('groupid'))) ?? readDocument('chat'))),
);
