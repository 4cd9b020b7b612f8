import { mall } from '../../base/call';
import type { Poster } from '../posters/poster';
import type { DiyItem } from './template';

/** A tag of articles. */
export interface TopicTag {
  id: number;
  name: string;
  /** The colour that marks the tag: on an article the background, in the filter the text. */
  extra_attributes: { color: string };
}

/** An article of the mall. Lists show its title, pictures and goods, its page the content. */
export interface TopicRecord {
  id: number;
  title: string;
  /** The author, if one is named. */
  author?: string;
  abstract: string;
  pic_url: { pic_url: string }[];
  /** The pictures on a card: 1 as slides, 2 side by side, 3 a small one beside the text. */
  layout_type: 1 | 2 | 3;
  /** The height of slides: 1 high, 2 medium, 3 low, 0 the app's default. */
  proportion: 0 | 1 | 2 | 3;
  /** The pages only need the tag's name: the other fields may be missing. */
  tag: Pick<TopicTag, 'name'> & Partial<TopicTag>;
  goods_list: { id: number; name: string; cover_pic: string; price: string; original_price: string }[];
  read_number: number;
}

/** An article with its content, as its own page shows it. */
export interface TopicArticle extends TopicRecord {
  /** The content, in the parts of which the mall's pages consist. */
  detail: DiyItem[];
  /** The title and picture for sharing the article; if they are empty, `title` and `pic_url` are used. */
  share_title: string;
  share_pic_url: string;
  is_favorite: 0 | 1;
}

/** One page of the articles; the list is empty after the last page. An empty `keyword` or `tag_id` doesn't filter. */
export const topics = mall<
  { page: number; size?: number; keyword: string; tag_id: number | string },
  { list: TopicRecord[] }
>('topic.list', { method: 'GET' });
export const topicTags = mall<void, { list: TopicTag[] }>('topic.type', { method: 'GET' });
/** Loads an article. `again` marks a reload, which doesn't count as another reader. */
export const topicArticle = mall<{ id: number | string; again?: 1 }, { detail: TopicArticle }>(
  'topic.detail',
  { gone: { detail: '专题不存在或已下架' }, method: 'GET' },
);
/** Adds an article to the favourites ("love"), or removes it ("no_love"); answers the server's message. */
export const keepTopic = mall<{ id: number; is_favorite: 'love' | 'no_love' }, string>('topic.favorite', {
  worded: true,
});
export const topicPoster = mall<{ id: number }, Poster>('topic.poster');
