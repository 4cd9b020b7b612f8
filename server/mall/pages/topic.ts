import * as v from 'valibot';
import { atOwnPrice, bodyOf, goodsNamed, goodsFinder, shownBody } from './articleBody';
import { posterOf } from '../posters/keep';
import { sharerCode, sharerOf } from '../posters/poster';
import { tags, topics as seeds, type TopicSeed } from '../seeds/topics';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { mallPageOf, limitAndOffset } from '../../base/paging';
import { id, maybe, oneOf, paging, sizedPaging, text } from '../../base/shapes';
import { favouriteTopics } from '@/resources/mall/people/favourite';
import {
  keepTopic,
  topicArticle,
  topicPoster,
  topics,
  topicTags,
  type TopicArticle,
  type TopicRecord,
} from '@/resources/mall/pages/topic';
import { posterDrawing } from '@/resources/mall/posters/posterDrawing';

/** An article about some goods, such as recipes or gifts. */
interface TopicRow {
  id: number;
  tag: number;
  tagName: string;
  tagColour: string;
  title: string;
  author: string;
  abstract: string;
  /** The pictures on the topic's card: 1 as slides, 2 side by side, 3 a small one beside the text. */
  layout: TopicRecord['layout_type'];
  /** The height of slides: 1 high, 2 medium, 3 low, 0 the app's default. */
  proportion: TopicRecord['proportion'];
  /** How often the topic was opened. */
  readers: number;
  /** The picture shown when the topic is shared. */
  share: string;
  /** Paths as JSON. */
  pictures: string;
  /** The ids of the goods under the topic's card, as JSON. */
  goods: string;
}

// `first` 1: the topic comes before all others in lists. `body`: the article, as `bodyOf` makes it, in JSON.
table(
  `CREATE TABLE mall_topic_tags (id INTEGER PRIMARY KEY, name TEXT NOT NULL, colour TEXT NOT NULL);
  CREATE TABLE mall_topics (
    id INTEGER PRIMARY KEY, tag INTEGER NOT NULL REFERENCES mall_topic_tags, title TEXT NOT NULL, author TEXT NOT NULL,
    abstract TEXT NOT NULL, layout INTEGER NOT NULL, proportion INTEGER NOT NULL, readers INTEGER NOT NULL,
    share TEXT NOT NULL, pictures TEXT NOT NULL, goods TEXT NOT NULL, body TEXT NOT NULL, first INTEGER NOT NULL
  );
  CREATE TABLE mall_topic_favourites (
    account INTEGER NOT NULL REFERENCES accounts, topic INTEGER NOT NULL REFERENCES mall_topics, at INTEGER NOT NULL,
    PRIMARY KEY (account, topic)
  );`,
  () => {
    const tagIds = new Map(
      Object.entries(tags).map(([name, colour]) => [name, insert('mall_topic_tags', { name, colour })]),
    );
    for (const { tag, proportion = 0, pictures: pictureFiles, wide, goods, text, first, ...topic } of seeds) {
      const pictures = picturesOf(pictureFiles);
      const [fileName] = pictureFiles;
      // Links and posters show the topic's first picture. If that is too `wide`, there is another one for them.
      insert('mall_topics', {
        ...topic,
        proportion,
        tag: tagIds.get(tag)!,
        share: wide ? fileOf(fileName, 'share') : pictures[0]!,
        pictures: JSON.stringify(pictures),
        goods: JSON.stringify(goodsNamed(goods)),
        body: JSON.stringify(bodyOf(text, pictures)),
        first: first ? 1 : 0,
      });
    }
    // The demo resident's favourites, found by a word in their title.
    const account = accountByPhone(demo.resident)!.id;
    for (const word of ['热汤', '绿植', '年货'])
      insert('mall_topic_favourites', {
        account,
        topic: findTopics('instr(title, ?)', word)[0]!.id,
        at: Date.now(),
      });
  },
);

/** The path of a topic's picture: `which` is its number, or "share" for the one on posters and shared links. */
const fileOf = (name: string, which: number | string) => `/images/mall/topics/${name}-${which}.png`;
const picturesOf = ([name, count]: TopicSeed['pictures']) =>
  Array.from({ length: count }, (_, index) => fileOf(name, index + 1));

/**
 * Finds topics by a condition in SQL, which can also have an order and a limit. Pass input from outside in `values`.
 */
export const findTopics = (where: string, ...values: (string | number)[]) =>
  rows<TopicRow>(
    `SELECT mall_topics.id, tag, mall_topic_tags.name AS tagName, colour AS tagColour, title, author, abstract,
       layout, proportion, readers, share, pictures, goods
     FROM mall_topics JOIN mall_topic_tags ON mall_topic_tags.id = tag WHERE ${where}`,
    ...values,
  );

/** Topics as their cards show them. */
export function shownTopics(found: TopicRow[], user?: AccountRow) {
  const goodsIds = found.map(({ goods }) => JSON.parse(goods) as number[]);
  const findByIds = goodsFinder(goodsIds.flat(), user);
  return found.map((topic, index): TopicRecord => {
    const { id, title, author, abstract, proportion, tagName, tagColour } = topic;
    return {
      id,
      title,
      author,
      abstract,
      proportion,
      layout_type: topic.layout,
      read_number: topic.readers,
      pic_url: (JSON.parse(topic.pictures) as string[]).map((pic_url) => ({ pic_url })),
      tag: { name: tagName, extra_attributes: { color: tagColour } },
      goods_list: findByIds(goodsIds[index]!)
        // The cards show one price: for members theirs.
        .map(atOwnPrice)
        .map(({ id, name, cover_pic, price, original_price }) => ({
          id,
          name,
          cover_pic,
          price,
          original_price,
        })),
    };
  });
}

function topicOf(id: number) {
  const [topic] = findTopics('mall_topics.id = ?', id);
  if (!topic) throw new Refusal('专题不存在或已下架', 404);
  return topic;
}

// `tag_id` 0: topics with any tag.
answerAll(
  topics,
  v.object({ ...paging, keyword: text(), tag_id: id() }),
  ({ asked: { page, size, keyword, tag_id }, user }) => {
    const where =
      'instr(title, ?1) AND (?2 = 0 OR tag = ?2) ORDER BY first DESC, mall_topics.id LIMIT ?3 OFFSET ?4';
    return { list: shownTopics(findTopics(where, keyword, tag_id, ...limitAndOffset({ page, size })), user) };
  },
);

answerAll(topicTags, () => ({
  list: rows<{ id: number; name: string; colour: string }>('SELECT * FROM mall_topic_tags ORDER BY id').map(
    ({ id, name, colour }) => ({ id, name, extra_attributes: { color: colour } }),
  ),
}));

answerAll(
  topicArticle,
  v.object({ id: id(), again: maybe(id()) }),
  ({ asked, user }): { detail: TopicArticle } => {
    // `again`: the page reloads itself, so this isn't another reader.
    if (!asked.again) run('UPDATE mall_topics SET readers = readers + 1 WHERE id = ?', asked.id);
    const topic = topicOf(asked.id);
    const { body } = row<{ body: string }>('SELECT body FROM mall_topics WHERE id = ?', topic.id)!;
    const isFavourite =
      user && row('SELECT 1 FROM mall_topic_favourites WHERE account = ? AND topic = ?', user.id, topic.id);
    return {
      detail: {
        ...shownTopics([topic], user)[0]!,
        detail: shownBody(body, user),
        share_title: '',
        share_pic_url: topic.share,
        is_favorite: isFavourite ? 1 : 0,
      },
    };
  },
);

answer(
  keepTopic,
  v.object({ id: id(), is_favorite: oneOf(['love', 'no_love']) }),
  ({ asked: { id, is_favorite }, user }) => {
    if (is_favorite === 'no_love') {
      run('DELETE FROM mall_topic_favourites WHERE account = ? AND topic = ?', user.id, id);
      return '已取消收藏';
    }
    run('INSERT OR IGNORE INTO mall_topic_favourites VALUES (?, ?, ?)', user.id, topicOf(id).id, Date.now());
    return '收藏成功';
  },
);

answer(favouriteTopics, v.object(sizedPaging), ({ asked, user }) => {
  const found = findTopics(
    `mall_topics.id IN (SELECT topic FROM mall_topic_favourites WHERE account = ?1)
     ORDER BY (SELECT at FROM mall_topic_favourites WHERE account = ?1 AND topic = mall_topics.id) DESC`,
    user.id,
  );
  const { list, pagination } = mallPageOf(found, asked);
  return { list: shownTopics(list, user), pagination };
});

answer(topicPoster, v.object({ id: id() }), ({ asked, user, root }) => {
  const { id, title, tagName, share } = topicOf(asked.id);
  const drawing = posterDrawing(
    {
      ...sharerOf(user),
      goods_name: title,
      pics: [share],
      // A topic has no price: the poster shows its tag there.
      price: tagName,
      original_price: '',
      qrcode_url: sharerCode(user, root, { path: 'pages/topic/topic', data: { id } }),
      extra_mark: [],
    },
    // `style` 1: a white card with the picture on top. `typesetting` 1: a single picture. `type` 2: the background is a
    // gradient.
    { color: '#FFD98A', style: 1, typesetting: 1, type: 2 },
  );
  return posterOf(root, drawing);
});
