/**
 * Layout units in texts that arrive while the app runs, from the server or as a widget's property:
 * `rpx('margin: 0 12rpx')`, `rpx(80)`, `rpx('80')`. Style sheets just write `80rpx`.
 */
export function rpx(style: string | number): string {
  const text = /^-?[\d.]+$/.test(String(style)) ? `${style}rpx` : String(style);
  return text.replace(/(-?[\d.]+)rpx/g, 'calc($1 * var(--u))');
}
