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
 * The hourly sale (整点秒杀): in each hour of the day other goods cost less, the same ones every day. rounds.ts has the
 * rules that it shares with the daily sale.
 */
const sign = 'miaosha';
const HOURS = 24;

table('', () => {
  const shelf = shelfForRounds();
  const subsidisedGoods = shelf.filter(({ subsidised }) => subsidised);
  const withMemberPrice = shelf.filter(({ member, subsidised }) => member && !subsidised);
  const ordinaryGoods = shelf.filter(({ member, subsidised }) => !member && !subsidised);
  for (let hour = 0; hour < HOURS; hour++) {
    /** The goods of this hour, if they are shared out over `cycle` hours. */
    const takeTurns = (goods: typeof shelf, cycle: number) =>
      goods.filter((_, at) => at % cycle === hour % cycle);
    const [first, ...more] = takeTurns(ordinaryGoods, 5);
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
  module(most) {
    const round = rounds.now();
    return {
      goods: rounds.goodsOf(round, { page: 1, size: most }).list,
      end: new Date(round.end),
      goodsFields: ({ id }) => ({ sales: rounds.soldIn(round, id) }),
      times: { open_date: dateText(new Date()), open_time: round.turn, date_time: round.end / 1000 },
    };
  },
});
sell(sign);
drawPosters(sign);

answerAll(hours, () => {
  const coming = rounds.coming();
  return {
    list: coming.map(({ turn, end }, at): Hour => ({
      open_time: turn,
      date_time: timeChange(end),
      // The first one is running, the others are to come.
      ...(at ? { status: 0, type: 2 } : { status: 1, type: 1 }),
    })),
    is_estimate: 1 as const,
    next_miaosha_date_time: timeChange(coming[1]!.start),
  };
});

const hour = whole('请选择场次', 0, HOURS - 1);
answerAll(hourGoods, v.object({ open_time: hour, type: id(), ...paging }), ({ asked, user }) => {
  const round = rounds.coming().find(({ turn }) => turn === asked.open_time)!;
  const { list, pagination } = rounds.goodsOf(round, asked);
  const shown = shownGoods(list, user, sign, { own: rounds.ownOf(round) });
  return {
    list: shown.map((one): HourGoods => {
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

/** The app's numbers for the state of the sale. */
const codes = { over: 0, runs: 1, coming: 2 } as const;
answerAll(hourGoodsDetail, v.object({ id: id(), is_activity: unread }), ({ asked, user }) => {
  const { detail, state, seconds } = rounds.pageOf(asked.id, user);
  return { detail, miaosha_status: codes[state], miaosha_time: seconds };
});

const toCart = v.object({ miaosha_goods_id: id(), attr_id: id(), num: pieces });
answer(addToHourCart, toCart, ({ asked, user }) =>
  rounds.putIntoCart(user, rounds.now(), asked.miaosha_goods_id, asked.attr_id, asked.num),
);
