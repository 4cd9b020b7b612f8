import * as v from 'valibot';
import { answer, answerAll, Refusal } from '../base/answer';
import { row, run, table } from '../base/database';
import { id, text } from '../base/shapes';
import { timeChange } from '@/resources/base/format';
import { addFavourite, dropFavourites, isFavourite } from '@/resources/storefront/favourite';

table(`CREATE TABLE favourites (
  goods INTEGER NOT NULL REFERENCES goods, account INTEGER NOT NULL REFERENCES accounts, type TEXT NOT NULL,
  at TEXT NOT NULL, PRIMARY KEY (goods, account)
);`);

answerAll(isFavourite, v.object({ id: id() }), ({ asked, user }) =>
  Boolean(row('SELECT 1 FROM favourites WHERE goods = ? AND account = ?', asked.id, user?.id ?? 0)),
);

answer(addFavourite, v.object({ goodsId: id(), type: text(40) }), ({ asked: { goodsId, type }, user }) => {
  if (!row('SELECT 1 FROM goods WHERE id = ?', goodsId)) throw new Refusal('该商品已下架', 404);
  run('INSERT OR IGNORE INTO favourites VALUES (?, ?, ?, ?)', goodsId, user.id, type, timeChange(Date.now()));
});

answer(dropFavourites, v.array(v.object({ goodsId: id() })) as never, ({ asked, user }) => {
  for (const { goodsId } of asked as { goodsId: number }[])
    run('DELETE FROM favourites WHERE goods = ? AND account = ?', goodsId, user.id);
});
