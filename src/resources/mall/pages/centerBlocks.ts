import type { MallUser } from '../../account/mallUser';
import type { UserBlock } from './userCenter';

// Texts and sizes of the blocks in the user center, which the operator configures. They are in a file of their own, as
// the app's start doesn't need them.

/** The two entries of the block `foot`: the user's favourites, and the goods that they have looked at. */
export const FAVOURITES = '我的收藏';
export const FOOTPRINTS = '我的足迹';

/** The number that an entry of this block shows; `name` is `FAVOURITES` or `FOOTPRINTS`. */
export const showNum = (name: string, user: Partial<MallUser>) =>
  (name === FAVOURITES ? user.favorite : user.footprint) ?? 0;
/** The page that an entry of this block opens. */
export const footEntryPage = (name: string) =>
  name === FAVOURITES ? '/pages/favorite/favorite' : '/pages/foot/index/index';

/** Formats a number for the blocks: "0", "12.50", "1,234", and above 10,000 in units of ten thousand: "1.2w" */
export function handleNumber(count: unknown) {
  const value = Math.round(Number(count) * 100) / 100;
  if (!(value > 0)) return '0';
  if (value > 10_000) return `${(Math.floor(value / 1000) / 10).toFixed(1)}w`;
  const text = value.toFixed(2).replace('.00', '');
  // This splits four digits only: exactly 10,000 is "10000".
  return value >= 1000 && value < 10_000 ? `${text[0]},${text.slice(1)}` : text;
}

/**
 * The operator's heights for the background include a header bar of this height, in rpx. The phone's own header bar
 * (`nav`) replaces it.
 */
const HEADER = 176;

/** The places of the user's picture (`top_style`): beside the texts, or with them on a card; any other: above them. */
const [BESIDE_TEXTS, ON_CARD] = [1, 3];

/** The minimum height of the user block, below a header bar of the height `nav`; both in rpx. */
export function userHeight(block: UserBlock, nav = 0) {
  const { top_size, top_margin, bg_height, img_height, address } = block;
  const picturePlace = Number(block.top_style ?? BESIDE_TEXTS);
  const pictureSize = Number(top_size ?? 128);
  const spaceAbove = Number(top_margin ?? 0);
  const isColoured = Number(block.bg_style) === 1;
  const backgroundHeight = Number((isColoured ? bg_height : img_height) ?? 0) - (HEADER - nav);
  // `mode` 1: the link to the user's addresses is a button in the upper right corner.
  const hasAddressButton = Number(address?.status) === 1 && Number(address?.mode) === 1;
  const roomForAddressButton = hasAddressButton ? Number(address?.top_margin ?? 0) + 56 : 0;
  // The added numbers leave room for the texts, and around them.
  const contentHeight =
    {
      [BESIDE_TEXTS]: pictureSize + 8,
      [ON_CARD]: Math.max(pictureSize + 40, 176, roomForAddressButton),
    }[picturePlace] ?? Math.max(pictureSize + 110, 164);
  const spaceBelowCard = picturePlace === ON_CARD ? 20 : 0;
  // Without a space above, only the minimum `200 + nav` reserves room for the header bar.
  const contentTop = spaceAbove > 0 ? spaceAbove + nav : 0;
  const neededHeight = contentTop + contentHeight + spaceBelowCard;
  return Math.max(
    backgroundHeight,
    200 + nav,
    neededHeight,
    // Without a card, the button's distance counts from the header bar, not from the texts.
    roomForAddressButton && roomForAddressButton + nav,
  );
}
