import * as v from 'valibot';
import { answer, answerAll } from '../base/answer';
import { run, table } from '../base/database';
import { id, whole } from '../base/shapes';
import { customerService, remindOf } from '@/resources/mall/service';

/** Whom to tell that the sale of some goods is about to start. */
table(
  'CREATE TABLE reminders (account INTEGER REFERENCES accounts, goods INTEGER, PRIMARY KEY (account, goods));',
);

answer(remindOf, v.object({ goods_id: whole('商品不存在', 1) }), ({ asked, user }) => {
  run('INSERT OR IGNORE INTO reminders VALUES (?, ?)', user.id, asked.goods_id);
});

/** Each shop has a chat of its own. */
answerAll(customerService, v.object({ id: id() }), ({ asked }) => ({
  url: `/service/chat?groupid=${asked.id}`,
}));
