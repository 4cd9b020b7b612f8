import * as v from 'valibot';
import { answerAll } from '../base/answer';
import { rows } from '../base/database';
import { id, text, whole } from '../base/shapes';
import type { GoodsRow } from '../mall/pointsGoods';
import { findShopGoods } from '@/resources/storefront/pointsGoods';

const question = v.object({ uuid: id(), shopname: text(), start: whole(), limit: whole() });

answerAll(findShopGoods, question, ({ asked: { uuid, shopname, start, limit } }) =>
  rows<GoodsRow>(
    `SELECT * FROM points_goods WHERE (id = ? OR ? = 0) AND instr(name, ?) ORDER BY id LIMIT ? OFFSET ?`,
    ...[uuid, uuid, shopname, limit || 10, start],
  ).map(({ id, name, picture, points, price }) => ({
    ...{ uuid: String(id), shopname: name, shoptype: 'gw' },
    ...{ shopimg: picture, jifen: points, money: price },
  })),
);
