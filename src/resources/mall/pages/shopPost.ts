import { mall } from '../../base/call';
import type { MallGoods } from '../goods/goods';
import type { Poster } from '../posters/poster';
import type { StoreProfile } from './storePage';
import type { DiyItem } from './template';
import type { TopicRecord, TopicTag } from './topic';

/** A store that users can share and contact. Any field but its id may be missing. */
export type StoreToShare = Pick<StoreProfile, 'mch_id'> & Partial<StoreProfile>;

/** Whether a store can be contacted. If not, its pages have no contact button. */
export const hasContact = ({ wechat, service_mobile, web_service_url }: StoreToShare) =>
  Boolean(wechat || service_mobile || web_service_url);

/** A news post of a store, in a list. Its calls and pages are named "weitao". */
export interface ShopPost extends Pick<
  TopicRecord,
  'id' | 'title' | 'abstract' | 'pic_url' | 'tag' | 'read_number'
> {
  mch_id: number;
  /** The goods that the post shows. */
  goods_list?: MallGoods[];
}

/** A news post, as its own page shows it. */
export interface ShopPostInFull extends ShopPost {
  /** The content, in the parts of which the mall's pages consist. */
  detail?: DiyItem[];
  /** The QR code that opens the post, and identifies the user who shares it. */
  qr_code_url: string;
  /** The title and picture for sharing the post; if they are empty, its own are used. */
  share_title: string;
  share_pic_url: string;
}

type Store = { mch_id: number | string };

/**
 * One page of a store's posts; the list is empty after the last page. An empty `keyword` or `tag_id` doesn't filter.
 */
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

/** Posters for sharing a store, and for sharing one of its posts. */
export const storePoster = mall<Store, Poster>('mch.mch_poster', { method: 'GET' });
export const postPoster = mall<Store & { id: number }, Poster>('mch.weitao_poster', { method: 'GET' });
