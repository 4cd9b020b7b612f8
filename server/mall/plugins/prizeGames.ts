import { randomInt } from 'node:crypto';
import * as v from 'valibot';
import { goodsCalled, optionsOf, goodsForPicker } from '../goods/goods';
import { takePieces } from '../goods/stock';
import { sell, submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { ordersOf } from '../orders/orderPayment';
import { sumOf } from '../orderRecords';
import { finishOrder, handOver } from '../orders/orderSteps';
import { pageOf } from '../pages/form';
import { chancesOf, giveChances, orderChances, useChance } from '../people/gameChances';
import { rechargesWith } from '../people/recharge';
import { payReward } from '../people/rewards';
import { join } from '../plugins';
import { prizeSale } from './prizeSale';
import { forms } from '../seeds/forms';
import { gamePrizes, wonBefore, type GamePrize } from '../seeds/games';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, local } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { limitAndOffset } from '../../base/paging';
import { completePayment } from '../../base/payments';
import { oneOf, pagesOf, phoneNumber, whole } from '../../base/shapes';
import { numbered } from '../../base/markup';
import type { PageAsked } from '@/resources/base/call';
import { minuteText, timeChange, timeOf } from '@/resources/base/format';
import { HOUR } from '@/resources/base/time';
import {
  drawPrize,
  gameIndex,
  gameNames,
  games,
  receivedStatus,
  prizesWon,
  prizeTypes,
  type Draw,
  type Game,
  type GameTold,
  type PrizeLog,
  type PrizeType,
} from '@/resources/mall/plugins/prizeGames';

/**
 * The prize games: 九宫格 (`pond`) and 刮刮卡 (`scratch`). Users spend chances, which orders, recharges and forms bring, to
 * draw prizes.
 */

/** A prize that a user has won. */
interface Won {
  id: number;
  account: number;
  game: Game;
  name: string;
  type: PrizeType;
  /** The kind of the goods, of which a piece is reserved; 0 for other prizes. */
  attr: number;
  /** When the prize was won. */
  at: string;
  /** The order by which the winner has the goods delivered; null until then. */
  order_id: number | null;
}

// AUTOINCREMENT: payouts name prizes by their ids, so that no id may be used again.
table(
  `CREATE TABLE mall_prizes_won (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts, game TEXT NOT NULL,
    name TEXT NOT NULL, type INTEGER NOT NULL, attr INTEGER NOT NULL DEFAULT 0, at TEXT NOT NULL,
    order_id INTEGER REFERENCES mall_orders
  );
  CREATE INDEX mall_prizes_of ON mall_prizes_won (account, game);
  CREATE INDEX mall_prizes_ordered ON mall_prizes_won (order_id);`,
  seed,
);

const findWon = (game: Game, id: number) =>
  row<Won>('SELECT * FROM mall_prizes_won WHERE id = ? AND game = ?', id, game);

/** The goods of a prize; undefined for prizes of other types. */
const goodsIn = ({ goods }: GamePrize) => (goods ? goodsCalled(goods) : undefined);
const couponIn = ({ coupon = '' }: GamePrize) =>
  row<{ id: number }>('SELECT id FROM mall_coupons WHERE name = ?', coupon);

const typeOf = (prize: GamePrize) =>
  prizeTypes[(['balance', 'integral', 'coupon', 'goods'] as const).find((kind) => prize[kind]) ?? 'none'];

/** The file names of pictures for prizes other than goods. */
const pictures = {
  [prizeTypes.balance]: 'balance',
  [prizeTypes.integral]: 'integral',
  [prizeTypes.coupon]: 'coupon',
  [prizeTypes.none]: 'thanks',
};
const pictureOf = (prize: GamePrize) => {
  const type = typeOf(prize);
  return type === prizeTypes.goods ? goodsIn(prize)!.cover : `/images/mall/games/${pictures[type]}.png`;
};

function hasRunOut(prize: GamePrize) {
  const goods = goodsIn(prize);
  return goods && (goods.gone || !goods.stock);
}

/** Draws a prize by the odds, and answers its index in the game (`place`). Goods that are sold out can't be drawn. */
function drawPlace(game: Game) {
  const odds = gamePrizes[game].map((prize) => (hasRunOut(prize) ? 0 : prize.odds));
  // The odds divide the range of the random number into one part for each prize.
  let random = randomInt(sumOf(odds, Number));
  return odds.findIndex((part) => (random -= part) < 0);
}

/** Records a prize for its winner; for goods it reserves a piece. */
function recordPrize(account: number, game: Game, prize: GamePrize, at = Date.now()) {
  const goods = goodsIn(prize);
  // The first kind that is in stock.
  const attr = goods ? goodsForPicker(goods.id).attr.find(({ stock }) => stock)!.id : 0;
  if (attr) takePieces(attr, 1);
  const won = { account, game, name: prize.name, type: typeOf(prize), attr, at: timeChange(at) };
  return findWon(game, insert('mall_prizes_won', won))!;
}

/** Records a prize and pays it out. Runs in the transaction of the draw. */
function awardPrize(account: number, game: Game, prize: GamePrize) {
  const won = recordPrize(account, game, prize);
  payReward(account, `prize ${won.id}`, `${gameNames[game]}抽奖`, {
    integral: prize.integral,
    balance: (prize.balance ?? 0) * 100, // in cents
    coupons: prize.coupon ? [couponIn(prize)!.id] : [],
  });
  return won;
}

/** A prize in the list of those that a user has won. */
function shownPrize({ id, game, name, type, attr, at, order_id }: Won): PrizeLog {
  const isGoods = type === prizeTypes.goods;
  return {
    id,
    name,
    type,
    created_at: minuteText(at),
    // The number for "received" differs between the games; the one for "to be ordered" is one lower.
    status: receivedStatus[game] - Number(isGoods && !order_id),
    goods: isGoods ? goodsOfKind(attr) : null,
  };
}

function goodsOfKind(attr_id: number) {
  const { goods: id } = row<{ goods: number }>('SELECT goods FROM mall_attrs WHERE id = ?', attr_id)!;
  return { id, attr_list: optionsOf(attr_id), attr_id };
}

/** The ways to get chances for a game, as its page lists them: orders, recharges and forms. */
function waysToChances(game: Game): GameTold['ways'] {
  return [
    ...(orderChances.game === game
      ? [
          {
            name: '购买商城自营商品',
            page_url: '/pages/mall-index/mall-index',
            note: `每单商品实付每满${orderChances.each / 100}元送1次，每天最多${orderChances.most}次`,
          },
        ]
      : []),
    ...rechargesWith(game).map(({ id, amount, num }) => ({
      name: `充值${amount / 100}元`,
      note: `充值成功送${num}次`,
      page_url: `/pages/balance/recharge?id=${id}`,
    })),
    ...Object.entries(forms).flatMap(([form, { name, reward }]) => {
      const num = reward?.chances?.[game];
      const page_url = `/pages/mall-index/mall-index?page_id=${pageOf(Number(form))}`;
      return num ? { name, note: `首次提交送${num}次`, page_url } : [];
    }),
  ];
}

const rulesOf = (game: Game) =>
  numbered(
    '每次抽奖用掉一次机会。有哪些奖品，页面上都写着；抽完的商品不再参加抽奖。',
    '余额、积分和优惠券立即到账。商品请在“我的奖品”里免费下单，不收运费。',
    '用赠送的机会抽奖不花钱。购买礼品卡不赠送抽奖机会。',
    ...(orderChances.game === game
      ? ['订单退款后，多送的机会会收回；已经用掉的，从下次获得的机会里扣除，抽中的奖品归您。']
      : []),
  );

/** The prizes that users draw next, as `/local/draw` has set them: their index, by the user's phone and the game. */
const presetPlaces = new Map<string, number>();
/** Sets the prize that a user draws next: `curl -d phone=13800000001 -d game=pond -d place=0 …/local/draw` */
local(
  '/local/draw',
  v.object({ phone: phoneNumber(), game: oneOf(games), place: whole('奖品的位置', 0, 7) }),
  ({ phone, game, place }) => {
    presetPlaces.set(`${phone} ${game}`, place);
    return gamePrizes[game][place];
  },
  { bare: true }, // answers the prize alone, without an envelope
);
/** The place that the user draws: the preset one, if there is one, else a random one. */
function nextPlace({ phone }: AccountRow, game: Game) {
  const place = presetPlaces.get(`${phone} ${game}`);
  presetPlaces.delete(`${phone} ${game}`);
  return place === undefined || hasRunOut(gamePrizes[game][place]!) ? drawPlace(game) : place;
}

const prizesPage = v.object(pagesOf(20));
const prizesOf = (account: number, game: Game, asked: PageAsked) =>
  rows<Won>(
    'SELECT * FROM mall_prizes_won WHERE account = ? AND game = ? ORDER BY at DESC, id DESC LIMIT ? OFFSET ?',
    account,
    game,
    ...limitAndOffset(asked),
  ).map(shownPrize);

for (const game of games) {
  answerAll(gameIndex[game], ({ user }) => ({
    title: `${gameNames[game]}抽奖`,
    num: user ? chancesOf(user.id, game) : 0,
    rule: rulesOf(game),
    prizes: gamePrizes[game].map((prize) => ({
      name: prize.name,
      pic_url: pictureOf(prize),
      type: typeOf(prize),
    })),
    ways: waysToChances(game),
  }));

  answer(drawPrize[game], ({ user }) =>
    transaction((): Draw => {
      useChance(user.id, game);
      const place = nextPlace(user, game);
      const prize = gamePrizes[game][place]!;
      return {
        place,
        won: typeOf(prize) === prizeTypes.none ? null : shownPrize(awardPrize(user.id, game, prize)),
      };
    }),
  );

  // Winners order their goods free of charge, and `prizeSale` notes the order in the table of prizes. The order form
  // names the prize by its id, as `pond_id` or `scratch_id`.
  join({
    sale: prizeSale(game, 'mall_prizes_won', (entry) => {
      const won = findWon(game, Number(entry[`${game}_id`]) || 0);
      return won?.attr ? won : undefined;
    }),
  });
  sell(game);
}
// The answers of the two calls differ: for `scratch` the app expects the list itself.
answer(prizesWon.pond, prizesPage, ({ asked, user }) => ({ list: prizesOf(user.id, 'pond', asked) }));
answer(prizesWon.scratch, prizesPage, ({ asked, user }) => prizesOf(user.id, 'scratch', asked));

/** Adds a past order of goods that the demo resident has won. It was made an hour after the draw, and picked up. */
function addPastOrder(user: AccountRow, { id, game, attr, at }: Won) {
  const { id: goods } = goodsOfKind(attr);
  const entry = {
    [`${game}_id`]: id,
    send_type: 'offline',
    goods_list: [{ id: goods, goods_attr_id: attr, num: 1 }],
  };
  const contact = { name: user.name, mobile: user.phone };
  const payment = submit(user, orderFormOf({ list: [entry], ...contact }), game);
  completePayment(payment, 'balance');
  const [order] = ordersOf(payment);
  handOver(order!.id);
  finishOrder(order!.id);
  const orderedAt = timeOf(at) + HOUR;
  run('UPDATE payments SET paid_at = ? WHERE id = ?', orderedAt, payment.id);
  run(
    'UPDATE mall_orders SET created_at = ?, received_at = ?, commented = 1 WHERE id = ?',
    timeChange(orderedAt),
    timeChange(orderedAt + 20 * HOUR),
    order!.id,
  );
}

/** Gives the demo resident three chances for each game, and prizes of the past. */
function seed() {
  const resident = accountByPhone(demo.resident)!;
  const { last: lastJob } = row<{ last: number }>('SELECT coalesce(max(id), 0) AS last FROM due')!;
  // Removes the chances that orders of earlier seeds have brought.
  run('DELETE FROM mall_chances');
  for (const game of games) {
    giveChances(resident.id, game, 3);
    const won = wonBefore[game].map((place, index) =>
      recordPrize(resident.id, game, gamePrizes[game][place]!, Date.now() - (index * 41 + 27) * HOUR),
    );
    // `wonBefore` begins with the latest prize.
    const firstGoods = won.findLast(({ attr }) => attr)!;
    addPastOrder(resident, firstGoods);
  }
  // Removes the scheduled jobs of these past orders, such as the end of the time for returns.
  run('DELETE FROM due WHERE id > ?', lastJob);
}
