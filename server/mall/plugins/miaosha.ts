import * as v from 'valibot';
import { shownGoods } from '../goods/goods';
import { pieces } from '../orders/cart';
import { sell } from '../orders/checkout';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import { inRounds, planRound, shelfForRounds } from './rounds';
import { answer, answerAll } from '../../base/answer';
import { table } from '../../base/database';
import { id, paging, unread, whole } from '../../base/shapes';
import { dateText, timeChange } from '@/resources/base/format';
import {
  addToHourCart,
  hourGoods,
  hourGoodsDetail,
  hours,
  seckillPrice,
  type Hour,
  type HourGoods,
} from '@/resources/mall/plugins/miaosha';
import { soldShare } from '@/resources/mall/sale';

/**
 * The hourly sale (整点秒杀): in each hour of the day other goods cost less. The programme is the same every day. rounds.ts
 * has the rules that this sale shares with the daily one (flashSale.ts). There an hour is called a round, and its
 * number, from 0 to 23, `turn`.
 */
const sign = 'miaosha';
const HOURS = 24;

// Demo data: plans the goods of each hour, a mix of ordinary ones, ones with a member price, and subsidised ones.
table('', () => {
  const shelf = shelfForRounds();
  const subsidisedGoods = shelf.filter(({ subsidised }) => subsidised);
  const withMemberPrice = shelf.filter(({ member, subsidised }) => member && !subsidised);
  const ordinaryGoods = shelf.filter(({ member, subsidised }) => !member && !subsidised);
  for (let hour = 0; hour < HOURS; hour++) {
    /** The goods for this hour: each of `goods` is on sale every `cycle` hours. */
    const takeTurns = (goods: typeof shelf, cycle: number) =>
      goods.filter((_, index) => index % cycle === hour % cycle);
    const [first, ...more] = takeTurns(ordinaryGoods, 5);
    // The page lists them in this order.
    planRound(sign, hour, [
      first!,
      ...takeTurns(withMemberPrice, 3),
      ...more,
      ...takeTurns(subsidisedGoods, 2),
    ]);
  }
});

const rounds = inRounds({
  sign,
  turns: HOURS,
  price: seckillPrice,
  /** The hour that contains `time`, in China's time: `base/zone.ts` sets that for the whole server. */
  at(time) {
    const [start, end] = [new Date(time), new Date(time)];
    start.setMinutes(0, 0, 0);
    end.setMinutes(60, 0, 0);
    return { start: start.getTime(), end: end.getTime(), turn: start.getHours() };
  },
});

join({
  sale: rounds.sale,
  deals: { name: '整点秒杀', picture: 'seckill', page: '/plugins/miaosha/advance/advance', place: 20 },
  /** The content of the sale's part on pages that the mall's operator puts together, with at most `most` goods. */
  module(most) {
    const round = rounds.now();
    return {
      goods: rounds.goodsOf(round, { page: 1, size: most }).list,
      end: new Date(round.end),
      goodsFields: ({ id }) => ({ sales: rounds.soldIn(round, id) }),
      // Here `date_time` is in seconds; in `hours` below it is a text.
      times: { open_date: dateText(new Date()), open_time: round.turn, date_time: round.end / 1000 },
    };
  },
});
sell(sign);
drawPosters(sign);

answerAll(hours, () => {
  const coming = rounds.roundsFromNow();
  return {
    list: coming.map(({ turn, end }, index): Hour => ({
      open_time: turn,
      date_time: timeChange(end),
      // The first hour is running (`status` 1), and its goods can be bought (`type` 1). Those of later hours are only
      // shown (2).
      ...(index ? { status: 0, type: 2 } : { status: 1, type: 1 }),
    })),
    // 1: goods can be loaded even if no hour is in the list.
    is_estimate: 1 as const,
    next_miaosha_date_time: timeChange(coming[1]!.start),
  };
});

const hour = whole('请选择场次', 0, HOURS - 1);
// `type` isn't used: `open_time` alone names the hour.
answerAll(hourGoods, v.object({ open_time: hour, type: id(), ...paging }), ({ asked, user }) => {
  // `roundsFromNow` answers the next 24 rounds, so each hour of the day once.
  const round = rounds.roundsFromNow().find(({ turn }) => turn === asked.open_time)!;
  const { list, pagination } = rounds.goodsOf(round, asked);
  // `own` names the hour: prices and stock are those of that hour.
  const shown = shownGoods(list, user, sign, { own: rounds.ownOf(round) });
  return {
    list: shown.map((one): HourGoods => {
      // `goods_stock` has the pieces that are left in this hour.
      const { id, goods_stock: miaosha_num, is_level, level_price, vip_card_appoint, buy_goods_auth } = one;
      const { name, cover_pic, original_price, unit, video_url, price: min_price } = one;
      const miaosha_count = rounds.soldIn(round, id);
      const share = soldShare({ sales: miaosha_count, goods_stock: miaosha_num });
      return {
        goods_id: id,
        miaosha_num,
        is_level,
        level_price,
        vip_card_appoint,
        buy_goods_auth,
        goods: {
          name,
          cover_pic,
          original_price,
          unit,
          video_url,
          min_price,
          miaosha_count,
          miaosha_num,
          miaosha_percentage: `${Math.round(share)}%`,
        },
      };
    }),
    pagination,
  };
});

/** The values of `miaosha_status`. */
const codes = { over: 0, runs: 1, coming: 2 } as const;
answerAll(hourGoodsDetail, v.object({ id: id(), is_activity: unread }), ({ asked, user }) => {
  // The sale of these goods starts or ends in `seconds`.
  const { detail, state, seconds } = rounds.pageOf(asked.id, user);
  return { detail, miaosha_status: codes[state], miaosha_time: seconds };
});

const toCart = v.object({ miaosha_goods_id: id(), attr_id: id(), num: pieces });
answer(addToHourCart, toCart, ({ asked, user }) =>
  rounds.putIntoCart(user, rounds.now(), asked.miaosha_goods_id, asked.attr_id, asked.num),
);
