import * as v from 'valibot';
import { findGoods } from '../goods/goods';
import { shopOf } from '../goods/shops';
import { join } from '../plugins';
import { sharedPoster } from '../posters/poster';
import { material } from '../seeds/material';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, table } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { id, maybe, oneOf, paging } from '../../base/shapes';
import { clockText, dateText, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { headlineOf, materials, newsPoster, type QuickShareItem } from '@/resources/mall/plugins/quickShare';

/** Share material (素材): texts and pictures about goods, and news of the neighbourhood, for users to share. */
const PAGE = 'plugins/quick_share/index/index';

/** A text with pictures or a video. */
interface MaterialRow {
  id: number;
  /** Null for news. */
  goods: number | null;
  /** 1: it stands at the top of the list. */
  pinned: 0 | 1;
  /** When it was published, in milliseconds since 1970. */
  at: number;
  text: string;
  /** Their paths as JSON. */
  pictures: string;
  /** The paths of the video, and of its first picture; empty if there is no video. */
  video: string;
  cover: string;
}

table(
  `CREATE TABLE mall_material (
    id INTEGER PRIMARY KEY, goods INTEGER REFERENCES mall_goods, pinned INTEGER NOT NULL, at INTEGER NOT NULL,
    text TEXT NOT NULL, pictures TEXT NOT NULL, video TEXT NOT NULL, cover TEXT NOT NULL
  );
  CREATE INDEX mall_material_of ON mall_material (goods);`,
  () => {
    for (const { goods, at, pinned, pictures = [], video, text } of material)
      insert('mall_material', {
        text,
        at: pastTime(...at),
        pinned: Number(pinned ?? 0),
        goods: goods ? findGoods('instr(name, ?) = 1', goods)[0]!.id : null,
        pictures: JSON.stringify(pictures.map((name) => `/images/mall/${name}.png`)),
        video: video ? `/images/mall/material/${video}.mp4` : '',
        cover: video ? `/images/mall/material/${video}.png` : '',
      });
  },
);

/** The time `clock` some days ago; a day earlier if that is still to come today. */
function pastTime(days: number, clock: string) {
  const time = timeOf(`${dateText(new Date())} ${clock}:00`) - days * DAY;
  return time > Date.now() ? time - DAY : time;
}

/** The time as a text: "今天 08:30", "昨天 17:05", "12-20 09:15"; with the year if it isn't this one. */
function whenText(at: number) {
  const dateOf = (time: number) => dateText(new Date(time));
  const [date, today, yesterday] = [dateOf(at), dateOf(Date.now()), dateOf(Date.now() - DAY)];
  const clock = clockText(new Date(at));
  if (date === today) return `今天 ${clock}`;
  if (date === yesterday) return `昨天 ${clock}`;
  const isThisYear = date.slice(0, 4) === today.slice(0, 4);
  return `${isThisYear ? date.slice(5) : date} ${clock}`;
}

/** The order in SQL for each `sort` that the app sends: by the age of the goods, by date, or by the number sold. */
const sortOrders: Record<number, string> = {
  1: 'goods DESC',
  2: 'goods',
  3: 'at DESC',
  4: 'at',
  5: 'sold DESC',
  6: 'sold',
};
/** The `sort` with the latest material first. */
const NEWEST = 3;

// The `tab` "dynamic" has the news, any other the material about goods. `id` asks for a single material, `goods_id` for
// all about some goods.
const materialQuery = v.object({
  ...paging,
  tab: oneOf(['', 'goods', 'dynamic']),
  sort: id(),
  id: maybe(id()),
  goods_id: maybe(id()),
});

answerAll(materials, materialQuery, ({ asked: { tab, sort, page, size, id, goods_id } }) => {
  const ofTab = `goods IS ${tab === 'dynamic' ? '' : 'NOT'} NULL`;
  // News are always sorted by date.
  const order = (tab !== 'dynamic' && sortOrders[sort]) || sortOrders[NEWEST];
  const { list, pagination } = mallPageOfRows<MaterialRow & { film: string | null }>(
    { page, size },
    // `film` is the video on the page of the goods. The query has one parameter in each case: without an id it is 0, so
    // that `? = 0` is true.
    `SELECT mall_material.*, mall_goods.video AS film FROM mall_material LEFT JOIN mall_goods ON mall_goods.id = goods
     WHERE (goods IS NULL OR onShelf = 1)
       AND ${id ? 'mall_material.id = ?' : goods_id ? 'goods = ?' : `${ofTab} AND ? = 0`}
     ORDER BY pinned DESC, ${order}, mall_material.id`,
    id || goods_id,
  );
  const mall_name = shopOf(0).name;
  return {
    list: list.map((one): QuickShareItem => ({
      id: one.id,
      is_top: one.pinned,
      mall_name,
      format_time: whenText(one.at),
      share_text: one.text,
      goods_id: one.goods ?? 0,
      // 1: users can share a link to the goods' video.
      is_video_number: one.film ? 1 : 0,
      material_video_url: one.video,
      material_cover_url: one.cover,
      share_pic: (JSON.parse(one.pictures) as string[]).map((pic_url) => ({ pic_url })),
    })),
    pagination,
  };
});

join({
  deals: { name: '分享素材', picture: 'material', page: `/${PAGE}`, place: 900 },
  goodsPage: ({ id }) =>
    row('SELECT 1 FROM mall_material WHERE goods = ?', id)
      ? { extra_quick_share: { url: `/${PAGE}?goods_id=${id}` } }
      : {},
});

answer(newsPoster, v.object({ id: id() }), ({ asked, user, root }) => {
  const news = row<MaterialRow>('SELECT * FROM mall_material WHERE id = ? AND goods IS NULL', asked.id);
  if (!news) throw new Refusal('素材不存在或已删除', 404);
  const pictures = JSON.parse(news.pictures) as string[];
  const shared = {
    goods_name: headlineOf({ share_text: news.text }),
    // News has no price: the poster shows this text in its place.
    price: '邻里动态',
    pics: [news.cover || pictures[0]!],
  };
  return sharedPoster(root, user, shared, { path: PAGE, data: { id: news.id } });
});
