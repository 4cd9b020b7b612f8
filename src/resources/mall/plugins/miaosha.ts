/** In its hour a piece costs seven tenths of the price, rounded down to whole jiao. In cents. */
export const seckillPrice = (cents: number) => Math.floor((cents * 7) / 100) * 10;
