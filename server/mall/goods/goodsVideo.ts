import * as v from 'valibot';
import { goodsOf } from './goods';
import { answerAll, Refusal } from '../../base/answer';
import { row, run, table } from '../../base/database';
import { settings } from '../../base/settings';
import { id } from '../../base/shapes';
import { addMaterial, articleUrl } from '@/resources/mall/goods/goods';

/**
 * The videos of goods that were published, so that users can share a link to them. A published video is called an
 * article; `at` is when its publication was requested.
 */
table(`CREATE TABLE mall_articles (
  id INTEGER PRIMARY KEY, goods INTEGER NOT NULL UNIQUE REFERENCES mall_goods, at INTEGER NOT NULL
);`);

// Requests the publication of a video. Each video is published once: later requests answer the same id.
answerAll(addMaterial, v.object({ goods_id: id() }), ({ asked: { goods_id } }) => {
  const { video } = goodsOf(goods_id);
  if (!video) throw new Refusal('该商品暂无视频');
  run('INSERT OR IGNORE INTO mall_articles (goods, at) VALUES (?, ?)', goods_id, Date.now());
  return { media_id: row<{ id: number }>('SELECT id FROM mall_articles WHERE goods = ?', goods_id)!.id };
});

// The link to a published video. It is empty for a while, as a real video platform needs time to publish.
answerAll(articleUrl, v.object({ media_id: id() }), ({ asked, root }) => {
  const article = row<{ goods: number; at: number }>(
    'SELECT * FROM mall_articles WHERE id = ?',
    asked.media_id,
  );
  if (!article) throw new Refusal('视频不存在，请重新获取');
  const isPublished = Date.now() - article.at >= settings.operatorDelay;
  return { url: isPublished ? `${root}/#/pages/goods/video?goods_id=${article.goods}` : '' };
});
