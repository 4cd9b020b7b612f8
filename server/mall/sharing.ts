import { onJoin } from '../base/accounts';
import { run, table } from '../base/database';
import { mall, openMall } from '../base/mall';
import { Refusal } from '../base/own';

table('CREATE TABLE reminders (account INTEGER, goods INTEGER, PRIMARY KEY (account, goods));');
onJoin((from, into) => run('UPDATE OR REPLACE reminders SET account = ? WHERE account = ?', into, from));

/** Whom to tell that the sale of some goods is about to start. */
mall('goods/remind', ({ me, body }) => {
  const goods = Number(body.goods_id);
  if (!Number.isInteger(goods) || goods <= 0) throw new Refusal('商品不存在');
  run('INSERT OR IGNORE INTO reminders VALUES (?, ?)', me.id, goods);
});

/** Each shop has a chat of its own. */
openMall('customer/url', ({ body }) => ({ url: `/service/chat?groupid=${Number(body.id) || 0}` }));
