import type { SaleEntry } from '../sale';

declare module '../template' {
  interface Modules {
    miaosha: SaleModule;
  }
}

/** In its hour a piece costs seven tenths of the price, rounded down to whole jiao. In cents. */
export const seckillPrice = (cents: number) => Math.floor((cents * 7) / 100) * 10;

/** Cheaper for an hour. */
export const miaosha: SaleEntry = {
  tag: '秒杀',
  strip: { title: '秒杀', none: '暂无秒杀活动', more: '/plugins/miaosha/advance/advance' },
};
