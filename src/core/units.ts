/**
 * Converts `rpx`, the unit of which a phone is 750 wide, to CSS that browsers know. For sizes and styles that come from
 * a server or as a widget's property: `rpx('margin: 0 12rpx')`, `rpx(80)`, `rpx('80')`. In style sheets the build does
 * it.
 */
export function rpx(style: string | number): string {
  // A number without a unit counts as rpx.
  const text = /^-?[\d.]+$/.test(String(style)) ? `${style}rpx` : String(style);
  // base.css sets `--u` to the length of 1 rpx.
  return text.replace(/(-?[\d.]+)rpx/g, 'calc($1 * var(--u))');
}

/**
 * The font size for an amount of money: `size` in rpx, or less if the amount would be wider than `room`, a CSS length.
 * A cut-off amount would read as another one.
 */
export function sumSize(sum: string | number, size: number, room: string) {
  // The text's width, in multiples of the font size: a digit or Latin letter is 0.56 wide, a Chinese character (with a
  // code above U+2000) 1.
  const width = [...String(sum)].reduce((total, letter) => total + (letter > '\u2000' ? 1 : 0.56), 0);
  return rpx(`min(${size}rpx, ${room} / ${width})`);
}
