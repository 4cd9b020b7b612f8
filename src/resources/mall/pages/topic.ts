import { mall } from '../../base/call';
import type { Poster } from '../posters/poster';
import type { DiyItem } from './template';

export interface TopicTag {
  id: number;
  name: string;
  extra_attributes: { color: string };
}

/** An article of the mall: on cards its title, pictures and goods, on its page the whole body. */
export interface TopicRecord {
  id: number;
  title: string;
  /** Whose words they are, where somebody is named. */
  author?: string;
  abstract: string;
  pic_url: { pic_url: string }[];
  /** How a card shows the pictures: 1 in turn, 2 side by side, 3 a small one beside the words. */
  layout_type: 1 | 2 | 3;
  /** How high they are where they come in turn: 1, 2 and 3, from high to low; 0 leaves it to the app. */
  proportion: 0 | 1 | 2 | 3;
  tag: Pick<TopicTag, 'name'> & Partial<TopicTag>;
  goods_list: { id: number; name: string; cover_pic: string; price: string; original_price: string }[];
  read_number: number;
}

export interface TopicArticle extends TopicRecord {
  detail: DiyItem[];
  share_title: string;
  share_pic_url: string;
  is_favorite: 0 | 1;
}

/** An empty list comes after the last page. Without a word or a tag these are empty. */
export const topics = mall<
  { page: number; size?: number; keyword: string; tag_id: number | string },
  { list: TopicRecord[] }
>('topic.list', { method: 'GET' });
export const topicTags = mall<void, { list: TopicTag[] }>('topic.type', { method: 'GET' });
/** `again` renews what somebody reads already: they stay one reader. */
export const topicArticle = mall<{ id: number | string; again?: 1 }, { detail: TopicArticle }>(
  'topic.detail',
  { gone: { detail: '专题不存在或已下架' }, method: 'GET' },
);
/** Answers what has happened, in words. */
export const keepTopic = mall<{ id: number; is_favorite: 'love' | 'no_love' }, string>('topic.favorite', {
  worded: true,
});
export const topicPoster = mall<{ id: number }, Poster>('topic.poster');
