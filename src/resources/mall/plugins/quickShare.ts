import { mall } from '../../base/call';
import type { MallPage } from '../goods/goods';
import type { Poster } from '../posters/poster';

/** A ready-made text with pictures or a video for sharing: about goods, or with news of the neighbourhood. */
export interface QuickShareItem {
  id: number;
  /** 1: pinned to the top. */
  is_top: 0 | 1;
  mall_name: string;
  /** "今天 08:30" */
  format_time: string;
  share_text: string;
  /** The id of the goods; 0 for news. */
  goods_id: number;
  /** 1: a link to the goods' video can be shared. */
  is_video_number: 0 | 1;
  /** The video of news; empty if there is none. */
  material_video_url: string;
  material_cover_url: string;
  share_pic: { pic_url: string }[];
}

/** The headline: the first line of the text. */
export const headlineOf = ({ share_text }: Pick<QuickShareItem, 'share_text'>) => share_text.split('\n')[0]!;

/** Whether an item is news with a video, and not with pictures. */
export const isVideoNews = ({ goods_id, material_video_url }: QuickShareItem) =>
  !goods_id && Boolean(material_video_url);

/** The sort orders for goods. Each has two directions, whose codes are sent as `sort`; the default one comes first. */
export const materialSorts = [
  { name: '最新商品', codes: [1, 2] },
  { name: '最新素材', codes: [3, 4] },
  { name: '销量', codes: [5, 6] },
] as const;

/**
 * One page of the items about goods, or of the news ("dynamic"). With an `id` it has only this item, with a `goods_id`
 * all items about these goods.
 */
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

/** The poster of news. Posters of goods have their own calls. */
export const newsPoster = mall<{ id: number }, Poster>('quick_share.poster', { method: 'GET' });
