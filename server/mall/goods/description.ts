import * as v from 'valibot';
import { escapeHtml } from '../../base/markup';
import { list, maybe, oneOf, text } from '../../base/shapes';
import { localPicturePath } from '../../base/upload';
import type { DetailBlock } from '@/resources/mall/goods/description';

const MAX_LETTERS = 100_000;
const MAX_BLOCKS = 500;

/**
 * The schema for a description of goods, as an office sends it: blocks of text, pictures (`img`) and dividing lines. Of
 * each block only the fields of its type are kept.
 */
export const description = v.pipe(
  list(
    v.object({
      type: oneOf(['line', 'img', 'text'], '商品描述有误'),
      pic_url: maybe(text(500)),
      text: maybe(text(MAX_LETTERS)),
    }),
    MAX_BLOCKS,
  ),
  v.transform((blocks) =>
    blocks.flatMap(({ type, pic_url, text }): DetailBlock[] => {
      if (type === 'line') return [{ type }];
      if (type === 'text') return text ? [{ type, text }] : [];
      // Pictures of other servers become empty, and are refused below.
      return [{ type, pic_url: localPicturePath(pic_url) ?? '' }];
    }),
  ),
  v.check((blocks) => blocks.every((block) => block.pic_url !== ''), '商品描述里有图片无法使用，请重新上传'),
);

/** The blocks as HTML; text is escaped. */
export const richText = (blocks: DetailBlock[]) =>
  blocks
    .map(({ type, pic_url = '', text = '' }) => {
      if (type === 'line') return '<hr>';
      if (type === 'img') return `<img src="${escapeHtml(pic_url).replaceAll('"', '&quot;')}">`;
      return `<p style="white-space: pre-wrap">${escapeHtml(text)}</p>`;
    })
    .join('');
