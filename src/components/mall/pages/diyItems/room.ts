import { pictureUrl } from '@/core/settings';
import { rpx } from '@/core/units';
import type { Ground } from '@/resources/mall/pages/template';

/** An operator's settings for the space around a part of a page, and for its corners. Sizes are layout units. */
interface Spacing {
  /** The colour of that space. */
  bg_padding?: string;
  c_padding_top?: number | string;
  /** Left and right. */
  c_padding_lr?: number | string;
  c_padding_bottom?: number | string;
  /** The radius of the upper and of the lower corners. */
  c_border_top?: number | string;
  c_border_bottom?: number | string;
}

/** Sizes as a CSS value. Undefined if none is set; if only some are set, the others are 0. */
const cssSizes = (...sizes: (number | string | undefined)[]) =>
  sizes.some((size) => size !== undefined) ? sizes.map((size) => rpx(size ?? 0)).join(' ') : undefined;

/** The space that an operator has set around a part of a page; undefined values leave the widget's own. */
export const spaceAround = ({ bg_padding, c_padding_top, c_padding_lr, c_padding_bottom }: Spacing) => ({
  background: bg_padding,
  padding: cssSizes(c_padding_top, c_padding_lr, c_padding_bottom),
});

/** The rounded corners of a part; undefined leaves the widget's own. */
export const cornersOf = ({ c_border_top: top, c_border_bottom: bottom }: Spacing) => ({
  borderRadius: cssSizes(top, top, bottom, bottom),
});

// An operator's background has a `position` from 1 to 9, row by row from the upper left corner, and a `mode` from 1 to
// 4 for how it repeats.
const horizontalPositions = ['left', 'center', 'right'];
const verticalPositions = ['top', 'center', 'bottom'];
const repeats = ['no-repeat', 'repeat-x', 'repeat-y', 'repeat'];

/**
 * The CSS of a background that an operator has set. Its picture is sized in percent of the part; without a height it
 * keeps its proportions.
 */
export function backgroundOf(ground: Ground) {
  const { backgroundColor, backgroundPicUrl: picture, backgroundWidth, backgroundHeight } = ground;
  const [positionIndex, modeIndex] = [Number(ground.position) - 1, Number(ground.mode) - 1];
  const vertical = verticalPositions[Math.floor(positionIndex / 3)];
  return {
    backgroundColor,
    ...(picture && {
      backgroundImage: `url("${pictureUrl(picture).replaceAll('"', '%22')}")`,
      backgroundSize: `${backgroundWidth ?? 100}% ${backgroundHeight ? `${backgroundHeight}%` : 'auto'}`,
      backgroundPosition: vertical ? `${horizontalPositions[positionIndex % 3]} ${vertical}` : 'center',
      backgroundRepeat: repeats[modeIndex] ?? 'no-repeat',
    }),
  };
}
