import * as v from 'valibot';
import { shownGoods, type GoodsRow } from '../goods/goods';
import { pieces } from '../orders/cart';
import { sell } from '../orders/checkout';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import { pageIn } from '../sale';
import { cheapestNow, inRounds, planRound, shelfForRounds, type Round } from './rounds';
import { answer, answerAll } from '../../base/answer';
import { table } from '../../base/database';
import { id, paging } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { dateText, dayText, moneyText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import {
  addToFlashCart,
  bestDiscount,
  flashActivities,
  flashGoods,
  flashGoodsDetail,
  flashPrice,
  type Discount,
  type FlashActivity,
  type FlashGoods,
} from '@/resources/mall/plugins/flashSale';
import { saleTag, soldShare } from '@/resources/mall/sale';

/**
 * The daily flash sale (限时抢购): from midnight to midnight some goods cost less. Two sets of goods alternate day by day.
 * rounds.ts has the rules that this sale shares with the hourly one (miaosha.ts); there a day is called a round.
 */
const sign = 'flash_sale';
/** The number of days after which the sets of goods repeat. */
const DAYS = 2;

/**
 * The demo discount for the kind with this index. For goods below 100 yuan `min_discount` is the reduced price in
 * tenths of the usual one (type 1), for others the yuan that are taken off (type 2). For half of the goods the discount
 * differs between their kinds.
 */
function discountFor({ cheapest, id }: GoodsRow & { cheapest: number }, kindIndex: number): Discount {
  const discountIndex = id % 2 ? kindIndex % 3 : 0;
  return cheapest < 100_00
    ? { discount_type: 1, min_discount: ['8', '7.5', '8.5'][discountIndex]! }
    : { discount_type: 2, min_discount: ['20.00', '25.00', '15.00'][discountIndex]! };
}

// Demo data: plans the goods of both days, a third of the suitable goods for each. Goods that are subsidised for
// residents are left to the hourly sale.
table('', () => {
  const shelf = shelfForRounds().filter(({ subsidised }) => !subsidised);
  for (let day = 0; day < DAYS; day++)
    planRound(
      sign,
      day,
      shelf.filter((_, index) => index % 3 === day),
      discountFor,
    );
});

const rounds = inRounds({
  sign,
  turns: DAYS,
  price: (usual, terms) => flashPrice(JSON.parse(terms) as Discount, usual),
  /** The day that contains `time`; `turn` tells which of the two sets of goods is on sale. */
  at(time) {
    const [start, end] = [new Date(time), new Date(time)];
    start.setHours(0, 0, 0, 0);
    end.setHours(24, 0, 0, 0);
    // Days are counted by local dates.
    const turn = (Date.parse(dateText(start)) / DAY) % DAYS;
    return { start: start.getTime(), end: end.getTime(), turn };
  },
});

/**
 * The largest discount among the kinds of some goods in a round. `partsOf` answers these kinds, each with its discount
 * as JSON (`terms`).
 */
const discountOf = (round: Round, goods: number) =>
  bestDiscount(rounds.partsOf(round, goods).map(({ terms }) => JSON.parse(terms) as Discount));

function activityOf({ start, end }: Round): FlashActivity {
  return {
    // The app sends the id back to load the day's goods.
    id: start,
    title: `${dayText(dateText(new Date(start)))}限时抢购`,
    start_at: timeChange(start),
    end_at: timeChange(end),
  };
}

join({
  sale: rounds.sale,
  deals: { name: '限时抢购', picture: 'flash-sale', page: '/plugins/flash_sale/index/index', place: 10 },
  /** Tells on the ordinary page of some goods that they are cheaper in the flash sale, now or soon. */
  goodsPage(goods) {
    const { id } = goods;
    // Today's round if it has the goods, else tomorrow's; undefined if neither has them.
    const round = rounds.nextOf(id);
    if (!round) return {};
    // If the hourly sale sells the goods for less now, their page names that sale.
    const cheapest = cheapestNow(goods);
    const other = cheapest?.sign === sign ? undefined : cheapest;
    const { start, end } = other ?? round;
    const isComing = start > Date.now();
    const discount: Discount = other
      ? { discount_type: 2, min_discount: moneyText(Number(other.original_price) - Number(other.price)) }
      : discountOf(round, id);
    return {
      plugin_extra: {
        flash_sale: {
          name: saleTag(other?.sign ?? sign),
          // 1: the sale is to come. 2: it runs.
          time_status: isComing ? 1 : 2,
          // Seconds until that changes.
          end_prepayment_time: Math.ceil(((isComing ? start : end) - Date.now()) / 1000),
          start_at: timeChange(start),
          end_at: timeChange(end),
          ...discount,
          cover: '',
          // The sale only has the mall's own goods: the shop's id is 0.
          url: other?.page_url ?? pageIn(sign, id, 0),
        },
      },
    };
  },
  /** The content of the sale's part on pages that the mall's operator puts together, with at most `most` goods. */
  module(most) {
    const round = rounds.now();
    const { end_at } = activityOf(round);
    return {
      goods: rounds.goodsOf(round, { page: 1, size: most }).list,
      end: new Date(round.end),
      goodsFields: ({ id }) => ({ ...discountOf(round, id), sales: rounds.soldIn(round, id) }),
      times: { activity: { end_at }, next_activity: { start_at: end_at } },
    };
  },
});
sell(sign);
drawPosters(sign);

answerAll(flashActivities, () => {
  // Today's round and tomorrow's.
  const [activity, next_activity] = rounds.roundsFromNow().map(activityOf);
  const rule = numbered(
    '每天零点开始，二十四点结束。活动商品和价格以当天页面为准。',
    '活动开始前可以先加入购物车，开始后才能付款。',
    '每件商品的活动数量有限，每人限购的数量写在商品页面上，抢完为止。',
    '活动价可以和会员价、满减、优惠券一起使用，不能和超级会员卡折扣一起使用。',
    '活动结束前提交的订单，在付款期限内都按活动价付款。',
    '取消订单或者退货后，商品会回到活动里，其他邻居可以继续抢购。',
  );
  return { activity, next_activity, rule };
});

answerAll(flashGoods, v.object({ activity_id: id(), ...paging }), ({ asked, user }) => {
  const round = rounds.roundsFromNow().find(({ start }) => start === asked.activity_id);
  if (!round) return { list: [], pagination: { page_count: 0 } };
  const { list, pagination } = rounds.goodsOf(round, asked);
  // `own` names the day: prices and stock are those of that day.
  const shown = shownGoods(list, user, sign, { own: rounds.ownOf(round) });
  return {
    list: shown.map((one): FlashGoods => {
      const { id, name, cover_pic, goods_stock, price, original_price, unit } = one;
      const { is_level, level_price, vip_card_appoint, buy_goods_auth } = one;
      const sales = rounds.soldIn(round, id);
      return {
        id,
        goodsWarehouse: { name, cover_pic },
        price,
        original_price,
        unit,
        sales,
        is_level,
        level_price,
        vip_card_appoint,
        buy_goods_auth,
        ...discountOf(round, id),
        goods_num: goods_stock,
        goods_stock,
        percentage: `${Math.round(soldShare({ sales, goods_stock }))}%`,
      };
    }),
    pagination,
  };
});

/** The values of `activity_status`. */
const codes = { coming: 0, runs: 1, over: 2 } as const;
answerAll(flashGoodsDetail, v.object({ id: id() }), ({ asked, user }) => {
  const { round, detail, state, seconds } = rounds.pageOf(asked.id, user);
  return {
    detail: round ? { ...detail, ...discountOf(round, asked.id) } : detail,
    ...(round && { activity: activityOf(round) }),
    activity_status: codes[state],
    activity_time: seconds, // until the sale starts or ends
  };
});

const cartForm = v.object({ flash_sale_goods_id: id(), attr_id: id(), num: pieces });
answer(addToFlashCart, cartForm, ({ asked, user }) => {
  const { flash_sale_goods_id: goods, attr_id, num } = asked;
  return rounds.putIntoCart(user, rounds.nextOf(goods), goods, attr_id, num);
});
