import type { MallUser } from '../../account/mallUser';
import type { UserBlock } from './userCenter';

/** What the blocks of the user center work out; the app starts without it. */

export const FAVOURITES = '我的收藏';
export const FOOTPRINTS = '我的足迹';

/** What a counter of the record form counts, and where it leads. */
export const showNum = (name: string, user: Partial<MallUser>) =>
  (name === FAVOURITES ? user.favorite : user.footprint) ?? 0;
export const counterPage = (name: string) =>
  name === FAVOURITES ? '/pages/favorite/favorite' : '/pages/foot/index/index';

/** A count as the blocks write it: "0", "12.50", "1,234", and from 10,000 on in ten thousands: "1.2w" */
export function handleNumber(count: unknown) {
  const value = Math.round(Number(count) * 100) / 100;
  if (!(value > 0)) return '0';
  if (value > 10_000) return `${(Math.floor(value / 1000) / 10).toFixed(1)}w`;
  const text = value.toFixed(2).replace('.00', '');
  return value >= 1000 && value < 10_000 ? `${text[0]},${text.slice(1)}` : text;
}

const HEADER = 176;

/** How high the user block is at least, under a header bar of `nav`. */
export function userHeight(block: UserBlock, nav = 0) {
  const { top_size, top_margin, bg_height, img_height, address } = block;
  const [style, size, above] = [
    Number(block.top_style ?? 1),
    Number(top_size ?? 128),
    Number(top_margin ?? 0),
  ];
  const ground = Number((Number(block.bg_style) === 1 ? bg_height : img_height) ?? 0) - (HEADER - nav);
  const hasButton = Number(address?.status) === 1 && Number(address?.mode) === 1;
  const button = hasButton ? Number(address?.top_margin ?? 0) + 56 : 0;
  const box = { 1: size + 8, 3: Math.max(size + 40, 176, button) }[style] ?? Math.max(size + 110, 164);
  const needed = box + (above > 0 ? above + nav : 0) + (style === 3 ? 20 : 0);
  return Math.max(ground, 200 + nav, needed, button && button + nav);
}
