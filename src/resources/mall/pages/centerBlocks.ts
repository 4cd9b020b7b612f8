import type { MallUser } from '../../account/mallUser';
import type { UserBlock } from './userCenter';

// Texts and sizes of the blocks in the user center. They are in a file of their own, as the app's start doesn't need
// them.

export const FAVOURITES = '我的收藏';
export const FOOTPRINTS = '我的足迹';

/** The number that an entry of the block `foot` shows; `name` is one of the two above. */
export const showNum = (name: string, user: Partial<MallUser>) =>
  (name === FAVOURITES ? user.favorite : user.footprint) ?? 0;
/** The page that the entry opens. */
export const counterPage = (name: string) =>
  name === FAVOURITES ? '/pages/favorite/favorite' : '/pages/foot/index/index';

/** Formats a number for the blocks: "0", "12.50", "1,234", and above 10,000 in units of ten thousand: "1.2w" */
export function handleNumber(count: unknown) {
  const value = Math.round(Number(count) * 100) / 100;
  if (!(value > 0)) return '0';
  if (value > 10_000) return `${(Math.floor(value / 1000) / 10).toFixed(1)}w`;
  const text = value.toFixed(2).replace('.00', '');
  return value >= 1000 && value < 10_000 ? `${text[0]},${text.slice(1)}` : text;
}

/** The height of the header bar that the operator's sizes include; the phone's own one (`nav`) replaces it. */
const HEADER = 176;

/** The minimum height of the user block, below a header bar of the height `nav`. */
export function userHeight(block: UserBlock, nav = 0) {
  const { top_size, top_margin, bg_height, img_height, address } = block;
  const [style, size, above] = [
    Number(block.top_style ?? 1),
    Number(top_size ?? 128),
    Number(top_margin ?? 0),
  ];
  const background = Number((Number(block.bg_style) === 1 ? bg_height : img_height) ?? 0) - (HEADER - nav);
  const hasButton = Number(address?.status) === 1 && Number(address?.mode) === 1;
  const button = hasButton ? Number(address?.top_margin ?? 0) + 56 : 0;
  // The picture is beside the texts (1), with them on a card (3), or above them.
  const content = { 1: size + 8, 3: Math.max(size + 40, 176, button) }[style] ?? Math.max(size + 110, 164);
  const needed = content + (above > 0 ? above + nav : 0) + (style === 3 ? 20 : 0);
  return Math.max(background, 200 + nav, needed, button && button + nav);
}
