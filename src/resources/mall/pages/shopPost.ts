import { mall } from '../../base/call';
import type { MallGoods } from '../goods/goods';
import type { Poster } from '../posters/poster';
import type { StoreFace } from './storePage';
import type { DiyItem } from './template';
import type { TopicRecord, TopicTag } from './topic';

/** Whom one shares, and how they can be reached. A store has only some of the ways. */
export type StoreToShare = Pick<StoreFace, 'mch_id'> & Partial<StoreFace>;

/** Without any way to ask a store there is no button for it. */
export const canBeAsked = ({ wechat, service_mobile, web_service_url }: StoreToShare) =>
  Boolean(wechat || service_mobile || web_service_url);

/** What a store tells its neighbours. */
export interface ShopPost extends Pick<
  TopicRecord,
  'id' | 'title' | 'abstract' | 'pic_url' | 'tag' | 'read_number'
> {
  mch_id: number;
  goods_list?: MallGoods[];
}

export interface ShopPostInFull extends ShopPost {
  /** Its content, put together as a page of the mall. */
  detail?: DiyItem[];
  /** The code that opens it, and says who shares it. */
  qr_code_url: string;
  /** In place of its title and its first picture, for whoever it is shared with. */
  share_title: string;
  share_pic_url: string;
}

type Store = { mch_id: number | string };

/** An empty list comes after the last page. */
export const shopPosts = mall<
  Store & { page: number; size?: number; keyword: string; tag_id: number | string },
  { list: ShopPost[] }
>('mch.weitao_list', { method: 'GET' });
export const shopPostTags = mall<Store, { list: Pick<TopicTag, 'id' | 'name'>[] }>('mch.diy_tags', {
  method: 'GET',
});
export const shopPost = mall<Store & { id: number | string }, { detail: ShopPostInFull }>(
  'mch.weitao_detail',
  { gone: { detail: '动态不存在或已删除' }, method: 'GET' },
);

export const storePoster = mall<Store, Poster>('mch.mch_poster', { method: 'GET' });
export const postPoster = mall<Store & { id: number }, Poster>('mch.weitao_poster', { method: 'GET' });
