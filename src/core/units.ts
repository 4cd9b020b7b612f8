/**
 * Layout units in texts that arrive while the app runs, from the server or as a widget's property:
 * `rpx('margin: 0 12rpx')`, `rpx(80)`, `rpx('80')`. Style sheets just write `80rpx`.
 */
export function rpx(style: string | number): string {
  const text = /^-?[\d.]+$/.test(String(style)) ? `${style}rpx` : String(style);
  return text.replace(/(-?[\d.]+)rpx/g, 'calc($1 * var(--u))');
}

/** The font size for an amount of money. A cut-off amount would read as another one, so it shrinks to fit `room`. */
export function sumSize(sum: string | number, size: number, room: string) {
  // Widths in font sizes: 0.56 for a digit, 1 for a Chinese character.
  const width = [...String(sum)].reduce((wide, letter) => wide + (letter > '\u2000' ? 1 : 0.56), 0);
  return rpx(`min(${size}rpx, ${room} / ${width})`);
}
