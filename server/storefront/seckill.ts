// Seckills (秒杀): in each hour some goods are cheaper. An hour is called a slot.

import * as v from 'valibot';
import { findGoods, shownGoods } from './goods';
import { answerAll } from '../base/answer';
import { id, text, whole } from '../base/shapes';
import {
  isInSlot,
  timeUntilEnd,
  currentSlot,
  seckillNow,
  seckillSlots,
  slotGoods,
  slots,
  type HourSlot,
} from '@/resources/storefront/seckill';

/** The goods of a slot, best-selling first, at the seckill price. */
const goodsOf = (slot: HourSlot) =>
  // Every third of the goods for money (`payWay` 1) has seckills; `isInSlot` tells in which slots. `falseSold` is a
  // made-up number that the shop adds to the pieces sold.
  findGoods(`payWay = '1' AND id % 3 = 0 ORDER BY trueSold + falseSold DESC, id`)
    .filter((goods) => isInSlot(goods, slot))
    .map((goods) => shownGoods(goods, { atSeckillPrice: true }));

/** The running slot with the milliseconds until its end (`timeNums`), and the first of its goods. */
answerAll(seckillNow, v.object({ size: whole() }), ({ asked }) => {
  const slot = currentSlot();
  return {
    time: { start: slot.start, timeNums: timeUntilEnd(slot) },
    goods: goodsOf(slot).slice(0, asked.size || 5),
  };
});

/** The running slot and those of the next hours. */
answerAll(seckillSlots, () => slots().map((slot) => ({ start: slot.start, timeNums: timeUntilEnd(slot) })));

/** The number of a slot's best-selling goods, which its page shows apart from the others. */
const HOT_COUNT = 2;

/** The goods of a slot: with `hotSold` 1 the first `HOT_COUNT`, with 2 the others. */
answerAll(slotGoods, v.object({ startTime: text(), hotSold: id() }), ({ asked }) => {
  const slot = slots().find(({ start }) => start === asked.startTime);
  const goods = slot ? goodsOf(slot) : [];
  return asked.hotSold === 1 ? goods.slice(0, HOT_COUNT) : goods.slice(HOT_COUNT);
});
