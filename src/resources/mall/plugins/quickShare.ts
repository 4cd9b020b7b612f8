import { mall } from '../../base/call';
import type { MallPage } from '../goods/goods';
import type { Poster } from '../posters/poster';

/** Words with pictures or a video, ready to be passed on. */
export interface QuickShareItem {
  id: number;
  /** Stands before all others. */
  is_top: 0 | 1;
  mall_name: string;
  /** "今天 08:30" */
  format_time: string;
  share_text: string;
  /** 0 for news of the neighbourhood. */
  goods_id: number;
  /** As goods pages have it. */
  is_video_number: 0 | 1;
  /** Of news; empty without one. */
  material_video_url: string;
  material_cover_url: string;
  share_pic: { pic_url: string }[];
}

/** The first words say what it is about. */
export const headlineOf = ({ share_text }: Pick<QuickShareItem, 'share_text'>) => share_text.split('\n')[0]!;

/** News can have a video in place of pictures. */
export const isFilm = ({ goods_id, material_video_url }: QuickShareItem) =>
  !goods_id && Boolean(material_video_url);

/** What goods are ordered by: two ways for each, the usual one first. */
export const materialSorts = [
  { name: '最新商品', codes: [1, 2] },
  { name: '最新素材', codes: [3, 4] },
  { name: '销量', codes: [5, 6] },
] as const;

/** With an `id` that one alone, with a `goods_id` all about these goods. */
export const materials = mall<
  {
    tab: 'goods' | 'dynamic';
    sort: number;
    page: number;
    size?: number;
    id?: number | string;
    goods_id?: number | string;
  },
  MallPage<QuickShareItem>
>('quick_share.list', { method: 'GET' });

/** The poster of news; goods have their own. */
export const newsPoster = mall<{ id: number }, Poster>('quick_share.poster', { method: 'GET' });
