import { findGoods, shownGoods } from '../goods/goods';
import type { AccountRow } from '../../base/accountRecords';
import { escapeHtml } from '../../base/markup';
import type { MallGoods } from '@/resources/mall/goods/goods';
import type { DiyItem } from '@/resources/mall/pages/template';

// The articles of topics and shops. Like other pages of the mall, they consist of parts (`DiyItem`).

/** A part of an article as it is stored: goods only by their ids, since their prices change. */
type Part = DiyItem | { goods: number[] };

/**
 * For each word, the id of the best-selling goods with this word in their name; only of the shop `mch` if one is given.
 */
export const goodsNamed = (words: string[] = [], mch?: number) => [
  ...new Set(
    words.flatMap((word) =>
      findGoods(
        `onShelf = 1 AND instr(name, ?) ${mch === undefined ? '' : `AND mch = ${mch}`} ORDER BY sold DESC LIMIT 1`,
        word,
      ).map(({ id }) => id),
    ),
  ),
];

/**
 * Turns the text of an article into its parts. Each line is a paragraph, or:
 *
 * - `# 标题`: a heading
 * - `[1]`: the first of the pictures; `[1 2]`: two side by side
 * - `@ 茶壶 水杯`: the best-selling goods for each word, if there are any
 *
 * In a paragraph, `[text](/pages/…)` links to a page, and `[010-…](tel:010-…)` to a phone number.
 */
export function bodyOf(text: string, pictures: string[], mch?: number) {
  const parts: Part[] = [];
  /** The HTML of the paragraphs and pictures since the last goods: they become one part. */
  let content = '';
  const endContent = () => {
    if (content) parts.push({ id: 'image-text', data: { content } });
    content = '';
  };
  for (const line of text.split('\n').map((line) => line.trim())) {
    const [, pictureNumbers] = /^\[([\d ]+)\]$/.exec(line) ?? [];
    if (line.startsWith('@')) {
      const goods = goodsNamed(line.slice(2).split(' '), mch);
      if (!goods.length) continue;
      endContent();
      parts.push({ goods });
    } else if (pictureNumbers) {
      const [first, second] = pictureNumbers.split(' ').map((number) => pictures[Number(number) - 1]!);
      content += second
        ? `<img src="${first}" align="left" width="48%" style="margin-right:4%"><img src="${second}" align="left" width="48%">`
        : `<img src="${first}">`;
    } else if (line.startsWith('#')) content += `<h2>${escapeHtml(line.slice(2))}</h2>`;
    else content += `<p>${escapeHtml(line).replace(/\[(.+?)\]\((.+?)\)/g, '<a href="$2">$1</a>')}</p>`;
  }
  endContent();
  return parts;
}

/**
 * Looks up all these goods at once, and answers a function that finds some of them by their ids. Goods that can't be
 * bought any more are left out.
 */
export function goodsFinder(all: number[], user?: AccountRow) {
  const found = findGoods('onShelf = 1 AND id IN (SELECT value FROM json_each(?))', JSON.stringify(all));
  const goods = new Map(shownGoods(found, user).map((one) => [one.id, one]));
  return (ids: number[]) => ids.flatMap((id) => goods.get(id) ?? []);
}

/**
 * Goods for cards that show only one price: `price` becomes the one that this user pays. With `is_level` 1 that is the
 * member price, `level_price`.
 */
export const atOwnPrice = <Goods extends Pick<MallGoods, 'is_level' | 'level_price' | 'price'>>(
  goods: Goods,
) => (goods.is_level ? { ...goods, price: goods.level_price!, is_level: 0 as const } : goods);

/** The parts of an article made by `bodyOf`, with goods at this user's prices. */
export function shownBody(body: string, user?: AccountRow) {
  const parts = JSON.parse(body) as Part[];
  const findByIds = goodsFinder(
    parts.flatMap((part) => ('goods' in part ? part.goods : [])),
    user,
  );
  return parts.flatMap((part): DiyItem | [] => {
    if (!('goods' in part)) return part;
    const list = findByIds(part.goods);
    // `listStyle` -1: the goods are rows.
    return list.length ? { id: 'mch-goods', data: { listStyle: -1, list } } : [];
  });
}
