import * as v from 'valibot';
import { flag, hasSeveralLines, linesIn, logOf, ownGift, senderOf, stateOfSent } from './giftLists';
import {
  createGift,
  findGift,
  giftOfOrder,
  shareHeldBy,
  nameOf,
  openGift,
  whyOver,
  ownPart,
  passOn,
  shareOf,
  takeOver,
  takenOverBy,
  takePart,
  passedOnBy,
  type GiftRow,
} from './giftShares';
import { goodsOf, shownGoods } from '../goods/goods';
import { waysText } from '../goods/shops';
import { withoutFormula } from '../orders/goodsForm';
import { goodsPageOf } from '../pages/goodsPage';
import { goodsFilter, searchGoods } from '../pages/search';
import { sell } from '../orders/checkout';
import { ordersOf, submittedPayment, submitted } from '../orders/orderPayment';
import { findOrder, sumOf } from '../orderRecords';
import { closeOrder } from '../orders/orderSteps';
import { soldInSale } from '../refundRecords';
import { giftThemeNow } from '../pages/config';
import { join } from '../plugins';
import { sharedPoster } from '../posters/poster';
import { ALL_DISCOUNTS, type Offer, type Sold, type Wanted } from '../sale';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { row } from '../../base/database';
import { paymentOf } from '../../base/payments';
import { settings } from '../../base/settings';
import { id, maybe, oneOf, text, whole } from '../../base/shapes';
import { uploadedSoundPath } from '../../base/upload';
import { numbered } from '../../base/markup';
import { timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { themeOf } from '@/resources/mall/pages/config';
import {
  MAX_BLESSING_LENGTH,
  cancelGift,
  giftConfig,
  giftGoods,
  giftList,
  giftMethods,
  giftPayment,
  giftPoster,
  joinGift,
  sharedGift,
  passOnGift,
  methodFault,
} from '@/resources/mall/plugins/gift';

/**
 * Gifts (邻里送礼): a user buys goods and sends friends a link; those who get a piece have it delivered to an address of
 * their own. giftShares.ts decides who gets what, giftClaim.ts orders the delivery, giftLists.ts has the lists of sent
 * and received gifts.
 *
 * A gift is divided into shares: one for each piece, or one with all of it. Each user who takes part has a "part" in
 * the gift: a record with the share that they have got, if any.
 */
const sign = 'gift';
const BLESSING = '一点心意，愿你今天开心！';
/** The picture for gifts with several goods. */
const BIG_GIFT_PICTURE = '/images/mall/gift/box.png';

/**
 * SQL condition for goods that can be gifts: the mall itself sells them now and can send them by a courier company,
 * everybody may buy them (`subsidised` 0), and they have a fixed price (`negotiable` 0) that doesn't depend on a form.
 */
const giftGoodsSql = () => `onShelf = 1 AND mch = 0 AND type = 'goods' AND negotiable = 0 AND subsidised = 0
  AND sellAt <= ${Date.now()} AND (ways IS NULL OR instr(ways, 'express')) AND ${withoutFormula}`;
const canBeGift = (goods: number) =>
  row(`SELECT 1 FROM mall_goods WHERE id = ? AND ${giftGoodsSql()}`, goods);

/** The price of goods as a gift. If they have a limit (`most`), also how many more of them the giver can buy. */
function offerFor({ goods, usual, num }: Wanted, user?: AccountRow): Offer | undefined {
  if (!canBeGift(goods.id)) return;
  if (!goods.most) return { cents: usual * num };
  // `{}`: the lines of gifts have no data of the sale.
  const alreadyGiven = user
    ? sumOf([...soldInSale(sign, {}, goods.id, user.id).values()], (pieces) => pieces)
    : 0;
  return { cents: usual * num, limit: { most: goods.most, rest: Math.max(0, goods.most - alreadyGiven) } };
}

const giftFields = v.object({
  type: maybe(oneOf(giftMethods, '请选择怎么送')),
  // 0: one user gets everything. 1: each user gets one piece.
  open_type: maybe(whole('请选择怎么分', 0, 1)),
  // The number of people for which a draw waits, or its time. (`id()` reads any whole number.)
  open_num: maybe(id()),
  open_time: maybe(text(19)),
  bless_word: maybe(text(MAX_BLESSING_LENGTH)),
  // The URL of the recorded greeting.
  bless_music: maybe(text(500)),
});
/**
 * The giver's choices in an order form, which has them in `entry`. The number of people and the time are kept only if
 * the chosen way of giving has them.
 */
function choicesOf({ entry }: Pick<Sold, 'entry'>) {
  const { success, output, issues } = v.safeParse(giftFields, entry, { abortEarly: true });
  if (!success) throw new Refusal(issues[0].message);
  const { type, open_num, open_time } = output;
  return {
    ...output,
    // `flag` answers 0 for a missing value, too.
    open_type: flag(output.open_type),
    bless_word: output.bless_word || BLESSING,
    open_num: type === 'num_open' ? open_num : 0,
    open_time: type === 'time_open' ? open_time : '',
  };
}

join({
  deals: { name: '邻里送礼', picture: 'gift', page: '/plugins/gift/index/index', place: 150 },
  menu: () => [
    { name: '我的礼物', picture: 'gift', page: '/plugins/gift/order/order', group: 'sales', place: 130 },
  ],
  list: { name: sign, where: giftGoodsSql },
  sale: {
    sign,
    // All discounts apply, but the giver can't choose to pay in cash on delivery (`atDoor`).
    allowedDiscounts: { ...ALL_DISCOUNTS, atDoor: false },
    // `offer` limits the number of pieces itself.
    replaces: ['most'],
    offer: (wanted, { user }) => wanted.map((one) => offerFor(one, user)),
    whyNot(sold) {
      const { bless_music, ...choice } = choicesOf(sold);
      if (bless_music && !uploadedSoundPath(bless_music)) return '录音没有上传成功，请重新录制';
      return methodFault(choice);
    },
    // The giver's checkout asks neither for an address nor for answers to the goods' forms: the receivers give both.
    delivery: () => ({ ways: [], freight: 0, asks: false }),
    reserve(sold, order_id) {
      const { bless_music, ...choice } = choicesOf(sold);
      const voicePath = uploadedSoundPath(bless_music) ?? '';
      createGift({ ...choice, bless_music: voicePath, account: sold.user.id, order_id });
    },
    // The chosen time of the draw may have passed since the order was placed.
    whyNotPay: ({ id }) => methodFault(giftOfOrder(id)!),
    paid({ id }) {
      openGift(giftOfOrder(id)!);
      // The order is in effect, but the shop has nothing to send: the receivers order the delivery.
      return 'stays';
    },
    // Actions that these orders don't have.
    without: ['closeByShop', 'returns', 'reviews'],
    // giftShares.ts finishes the order once all shares are received or returned.
    finishesItself: true,
    orderFields(order) {
      const gift = giftOfOrder(order.id);
      // A receiver has ordered the delivery of a share (giftClaim.ts): that order has no gift of its own.
      if (!gift) return {};
      const isInEffect = order.status && !order.cancel_status;
      if (!isInEffect) return { gift_id: gift.id };
      const [, status_text] = stateOfSent(gift, order);
      return { gift_id: gift.id, status_text };
    },
    // The tab with the gifts that the user has received: it opens after a receiver has paid the freight. After the
    // giver's payment, `resultPage` opens.
    page: '/plugins/gift/order/order?status=2',
    resultPage(payment) {
      const gift = giftOfOrder(ordersOf(paymentOf(payment)!)[0]!.id);
      const pay_data = encodeURIComponent(JSON.stringify({ gift_id: gift?.id }));
      return gift ? `/plugins/gift/share/share?pay_data=${pay_data}` : '';
    },
  },
});
sell(sign);

/** The days after which pieces that nobody has taken are paid back to the giver. */
const daysToTake = () => Math.max(1, Math.round(settings.giftBack / DAY));
/** The days for taking part in one gift. If it is drawn at a set time, these are the days until then. */
const daysToTakePart = ({ type, open_time, paid_at }: GiftRow) =>
  type === 'time_open' ? Math.ceil((timeOf(open_time) - timeOf(paid_at)) / DAY) : daysToTake();

/** The page's colours by gift theme: the key of a matching theme of the mall, and two colours. */
const colours: Record<number, Parameters<typeof themeOf>> = {
  1: ['d', '#dfa245', '#f0c482'],
  2: ['c', '#ff547b', '#ff96ae'],
  3: ['f', '#ff4544', '#ff8888'],
  4: ['e', '#7783ea', '#a1aaf6'],
  5: ['g', '#63be72', '#89db96'],
  6: ['h', '#4a90e2', '#82b4ef'],
};

answerAll(giftConfig, () => {
  const [theme, days] = [giftThemeNow(), daysToTake()];
  return {
    title: '邻里送礼',
    theme: { id: theme },
    big_gift_pic: BIG_GIFT_PICTURE,
    type: [...giftMethods],
    theme_color: themeOf(...colours[theme]!),
    bless_word: BLESSING,
    ask_gift: '好想要这份礼物，送给我好吗？',
    explain: numbered(
      '选好礼物，写下祝福，付款后把链接发给朋友。您不需要知道对方的地址。',
      '直接送礼：先到先得。定时开奖、满人开奖：朋友先参与，到了时间或者凑够人数，再随机抽出得主。',
      '礼物多于一件时，可以由一个人独得，也可以每人一件。',
      '收到礼物的人自己填写收货地址，也可以转赠给别人。不足包邮金额的，由收礼的人支付运费。',
      `直接送礼${days}天内无人领取、满人开奖${days}天内没有凑够人数，或者领到后${days}天没有填写地址，这部分货款会按原来的付款方式退回。`,
      '定时开奖的礼物会等到开奖时间。开奖后多出来的礼物马上退款。',
      '礼物付款后不能取消，也不能退货。收到的礼物有问题，可以申请换货。',
    ),
  };
});

answerAll(giftList, goodsFilter, ({ asked, user }) => {
  const { list, pagination } = searchGoods({ ...asked, sign });
  return { list: shownGoods(list, user, sign), pagination };
});

answerAll(giftGoods, v.object({ id: id() }), ({ asked, user }) => {
  if (!canBeGift(asked.id)) throw new Refusal('该商品已不能作为礼物送出', 404);
  const page = goodsPageOf(asked.id, user, { sign });
  // "快递，满59元包邮" becomes "收礼人付运费，满59元包邮". Without the user `waysText` leaves out the giver's own free delivery,
  // which doesn't apply.
  const shipping = waysText(goodsOf(asked.id)).shipping.replace(/^.+，/, '收礼人付运费，');
  const services = [{ name: '收到后可以换货' }];
  return { goods: { ...page, services, goods_marketing: { ...page.goods_marketing, shipping } } };
});

answer(giftPayment, submitted, ({ asked, user }) =>
  submittedPayment(user, asked, ([order]) => ({ gift_id: giftOfOrder(order!.id)?.id })),
);

answer(cancelGift, v.object({ gift_id: id() }), ({ asked, user }) => {
  const { order_id } = ownGift(user, asked.gift_id);
  // Only closes an unpaid order. If it was paid after all, `is_pay` makes the page offer the gift for sending.
  closeOrder(order_id);
  return { is_pay: findOrder(order_id)!.is_pay };
});

/** The gift of a shared link; unpaid gifts can't be opened. */
function linkedGift(gift_id: number) {
  const gift = findGift(gift_id);
  if (!gift?.paid_at) throw new Refusal('礼物不存在', 404);
  return gift;
}

// The values of `is_over`: whether users can still take what a link offers.
const CAN_BE_TAKEN = 0;
/** Other users have all of it, or the winners are drawn; or this user has it already. */
const TAKEN = 1;
/** Nobody has taken it in time: the giver got the money back. */
const RETURNED = 2;
/** This user had it, and has passed it on. */
const PASSED_ON = 3;

/**
 * What a user finds behind a link. A link without `turn_no` offers the gift itself. A link with `turn_no` offers one
 * share of the gift, which its owner passes on to the first user who accepts it.
 *
 * Answers the user's own part, if they have one by this link (`mine`), the share that the link offers or that the user
 * has got (`share`), and whether users can still take what the link offers (`is_over`).
 */
function behindLink(gift: GiftRow, turn_no: string, user?: AccountRow) {
  /** The part of the owner who passes the share on; undefined once the share is accepted or claimed. */
  const offeredPart = turn_no ? passedOnBy(turn_no, gift.id) : undefined;
  // For a share that is passed on, this is the part of its owner, or else of the user who has accepted it. For the gift
  // itself, it is the part of the user who opens the link.
  const part = turn_no ? (offeredPart ?? takenOverBy(turn_no, gift.id)) : ownPart(gift.id, user?.id);
  const mine = part?.account === user?.id ? part : undefined;
  const share = shareOf(part);
  // `whyOver` answers one of the codes above for the whole gift: 0 as long as users can take part.
  if (!share) return { mine, is_over: turn_no ? TAKEN : whyOver(gift) } as const;
  if (share.gone) return { mine, share, is_over: RETURNED } as const;
  // `shareOf` answers the share that a user has got, `shareHeldBy` only one that they still have. As this share wasn't
  // returned, a user who no longer has it has passed it on.
  const hasPassedOn = mine && !shareHeldBy(mine);
  if (hasPassedOn) return { mine, share, is_over: PASSED_ON } as const;
  return { mine, share, is_over: mine || !offeredPart ? TAKEN : CAN_BE_TAKEN } as const;
}

/** The parameters of a shared link; `turn_no` is there if it is for a share that is passed on. */
const link = v.object({ gift_id: id(), turn_no: maybe(text(50)) });

answerAll(sharedGift, link, ({ asked: { gift_id, turn_no }, user, root }) => {
  const gift = linkedGift(gift_id);
  const { mine, share, is_over } = behindLink(gift, turn_no, user);
  const detail = linesIn(gift, share);
  return {
    // How the gift is opened, its greeting, and the goods.
    list: { ...logOf(gift, root), sendOrder: [{ detail }] },
    is_big_gift: hasSeveralLines(detail),
    win_goods_name: nameOf(detail),
    user: senderOf(gift, turn_no),
    // 0: the draw is still to come.
    open_status: flag(gift.type === 'direct_open' || gift.drawn),
    // 1: the user has got a share.
    status: flag(mine?.share),
    is_mine: flag(gift.account === user?.id),
    is_join: flag(mine),
    is_over,
    refund_day: daysToTakePart(gift),
    // 1: other users can still take part by the same link.
    is_share: flag(turn_no ? passedOnBy(turn_no, gift_id) && is_over !== RETURNED : !whyOver(gift)),
    turn_no,
  };
});

answer(joinGift, link, ({ asked: { gift_id, turn_no }, user }) => {
  const gift = linkedGift(gift_id);
  if (gift.account === user.id) throw new Refusal('这是您送出的礼物，快发给朋友吧');
  // The id of the user's part in the gift; 0 if others have taken all shares.
  return { id: turn_no ? takeOver(gift, turn_no, user) : takePart(gift, user) };
});

answer(passOnGift, v.object({ id: id() }), ({ asked, user }) => ({ turn_no: passOn(user, asked.id) }));

answer(giftPoster, link, ({ asked: { gift_id, turn_no }, user, root }) => {
  const gift = linkedGift(gift_id);
  const lines = linesIn(gift, turn_no ? behindLink(gift, turn_no, user).share : undefined);
  const poster = {
    says: '送你一份礼物',
    goods_name: gift.bless_word,
    pics: [hasSeveralLines(lines) ? BIG_GIFT_PICTURE : lines[0]!.cover_pic],
    price: '扫码拆礼物',
    note: '地址由你来填',
  };
  const data = { gift_id, ...(turn_no && { turn_no }) };
  return sharedPoster(root, user, poster, { path: 'plugins/gift/index/index', data });
});
