import { mall } from '../../base/call';
import { dayText, timeOf } from '../../base/format';
import { DAY } from '../../base/time';
import { readValue } from '../../base/readValue';
import type { Tone } from '../../base/status';
import type {
  OrderForm,
  OrderPreview,
  OrderShopForm,
  PaymentTold,
  SubmitGoodsItem,
  SubmitMchEntry,
  Submitted,
} from '../orders/checkout';
import { isWithoutDelivery } from '../orders/parcel';
import type { Theme } from '../pages/config';
import {
  optionNames,
  type GoodsDetail,
  type GoodsFilter,
  type MallGoods,
  type MallPage,
} from '../goods/goods';
import type { OrderInFull } from '../orders/order';
import type { Poster } from '../posters/poster';
import type { SaleEntry } from '../sale';

declare module '../orders/order' {
  interface SaleOfOrder {
    /** The id of the gift that the order pays for. */
    gift_id?: number;
  }
}

/** The parameters for the pages after the payment. */
const withGift = ({ gift_id }: Record<string, unknown>) => ({ pay_data: JSON.stringify({ gift_id }) });

/** Gifts: one user (the giver) pays, and others receive the goods. */
export const gift: SaleEntry = {
  tag: '社交送礼',
  receiverPaysFreight: true,
  // For the address of the page with the goods' video. No page of this app reads `is_share`.
  video: () => ({ is_share: 1 }),
  calls: { payment: 'gift.pay_data' },
  afterPaying: {
    paid: (payment) => ['plugins/gift/share/share', withGift(payment)],
    unpaid: (payment) => ['plugins/gift/index/index', withGift(payment)],
    // The app can't tell whether the gift is paid: the list of gifts only has paid ones, so the list of all orders
    // (`status` 0) opens.
    unsure: () => ['pages/order/index/index', { status: 0 }],
  },
  orders: {
    // Paid orders can't be cancelled.
    isFinal: true,
    // Nothing is sent to the giver, whose order has a `gift_id`: each receiver has an order of their own.
    isNothingSent: (order) => isWithoutDelivery(order) || Boolean(order.plugin_data.gift_id),
    // `status` 0: this page then shows the gift as its giver sees it.
    buttons: ({ plugin_data: { gift_id } = {}, is_pay }) =>
      gift_id && is_pay ? [['查看礼物', ['plugins/gift/detail/detail', { gift_id, status: 0 }]]] : [],
  },
};

/** The colour themes of the pages about gifts, by the mall's ids. */
export const giftThemes: Record<number, string> = {
  1: 'streamer-gold-gift',
  2: 'romantic-powder-gift',
  3: 'taste-red-gift',
  4: 'elegant-purple-gift',
  5: 'fresh-green-gift',
  6: 'business-blue-gift',
};

/** The theme with this id; the first one for unknown ids. */
export const giftTheme = (id: number | string) => giftThemes[Number(id)] ?? giftThemes[1]!;

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/**
 * The ways to open a gift: whoever comes first gets it, or it is drawn at a set time, or it is drawn once enough users
 * have joined.
 */
export const giftMethods = ['direct_open', 'time_open', 'num_open'] as const;
export type GiftMethod = (typeof giftMethods)[number];

export interface GiftConfig {
  /** The title of the page for choosing gifts. */
  title: string;
  theme: { id: number | string };
  theme_color: Theme;
  /** The picture for a gift with several goods. */
  big_gift_pic: string;
  /** The ways to open a gift that the mall offers; the first one is selected. */
  type: GiftMethod[];
  /** The default greeting. */
  bless_word: string;
  /** The rules, as rich text. */
  explain: string;
  /** The title of the link by which a user asks a friend for goods. */
  ask_gift: string;
}
export const giftConfig = mall<void, GiftConfig>('gift.config', { method: 'GET' });

/** Goods that can be given away. */
export const giftList = mall<GoodsFilter & { page: number; size?: number }, MallPage<MallGoods>>(
  'gift.list',
  { method: 'GET' },
);
export const giftGoods = mall<{ id: number | string }, { goods: GoodsDetail }>('gift.goods', {
  gone: { goods: '商品不存在' },
  method: 'GET',
});

/** The maximum length of a greeting. */
export const MAX_BLESSING_LENGTH = 100;
/** The maximum duration of a recorded greeting. */
export const GREETING_SECONDS = 30;
/** The maximum number of users that a draw can wait for. */
export const MOST_PEOPLE = 1000;
/** How many days ahead a draw can be. */
export const DAYS_AHEAD = 30;

/** The way in which a gift is opened. */
export interface GiftChoice {
  type: GiftMethod;
  /** 0: one user gets everything, 1: each user gets one piece. */
  open_type: 0 | 1;
  /** For `num_open`: the number of users that the draw waits for. */
  open_num?: number;
  /** For `time_open`: "2026-12-31 20:00:00" */
  open_time?: string;
}

/** A gift that is about to be ordered. */
export interface GiftEntry extends SubmitMchEntry, GiftChoice {
  bless_word: string;
  /** The URL of the recorded greeting; empty if there is none. */
  bless_music: string;
}

/** The message if the chosen way to open a gift is incomplete or not possible. */
export function methodFault({ type, open_num, open_time }: GiftChoice, now = Date.now()) {
  if (type === 'num_open') {
    const isCount = Number.isInteger(open_num) && open_num! >= 1;
    if (!isCount) return '请填写开奖人数';
    if (open_num! > MOST_PEOPLE) return `最多${MOST_PEOPLE}人`;
  }
  if (type === 'time_open') {
    const time = timeOf(open_time ?? '');
    if (!time) return '请选择开奖时间';
    if (time <= now) return '开奖时间已过，请重新选择';
    if (time > now + DAYS_AHEAD * DAY) return `开奖时间不能超过${DAYS_AHEAD}天`;
  }
}

/** The payment of a gift; `gift_id` is needed for the page that follows. */
export const giftPayment = mall<Submitted, PaymentTold & { gift_id?: number }>('gift.pay_data');

type Gift = { gift_id: number | string };

/** Cancels the user's unpaid gift. `is_pay` 1: it has been paid meanwhile, and stays. */
export const cancelGift = mall<Gift, { is_pay?: 0 | 1 } | null>('gift.cancel', {
  method: 'GET',
  changes: true,
});

/** A line of a gift. Some lines only have their name and picture in `goods`. */
export interface GiftLine {
  goods_id: number;
  /** The id of the variant. */
  goods_attr_id: number;
  name?: string;
  /** The name of the variant: "粉白"; empty if there was nothing to choose. */
  attr?: string;
  num: number;
  cover_pic?: string;
  goods?: { goodsWarehouse: { name?: string; cover_pic?: string } };
}

/** A line of a gift in a list; `goods_info` may be a JSON text with the options. */
export interface ListedLine extends GiftLine {
  goods_info?: string;
}
interface GoodsInfo {
  attr_list?: { attr_group_name: string; attr_name: string }[];
  pic_url?: string;
  goods_attr?: { pic_url?: string };
}
type SomeLine = Partial<GiftLine> & { goods_info?: unknown };
/** The options and pictures in a line's `goods_info`; undefined if that isn't a JSON text. */
const infoOf = ({ goods_info }: SomeLine) => readValue<GoodsInfo>(String(goods_info));

export const nameOf = ({ name, goods }: SomeLine) => name || goods?.goodsWarehouse.name || '';
export function pictureOf(line: SomeLine) {
  const { goods_attr, pic_url } = infoOf(line) ?? {};
  return line.cover_pic || goods_attr?.pic_url || pic_url || (line.goods?.goodsWarehouse.cover_pic ?? '');
}
/**
 * The options of a line: "颜色：粉白". If goods have only one variant, nothing was chosen: `optionNames` is then empty,
 * and the option is left out.
 */
export const optionsOf = (line: SomeLine) =>
  infoOf(line)
    ?.attr_list?.filter((option) => optionNames({ attr_list: [option] }))
    .map(({ attr_group_name, attr_name }) => `${attr_group_name}：${attr_name}`)
    .join(' ') ??
  line.attr ??
  '';

/** The giver's choices for a gift: the way to open it, and the greeting. Named after the field `giftLog`. */
export interface GiftWithGreeting extends GiftChoice {
  bless_word: string;
  /** A complete URL, or empty. */
  bless_music?: string;
}

interface Person {
  nickname: string;
  avatar?: string;
}

/** The user who has sent a gift, or has passed it on. */
interface Sender extends Person {
  /** If it was passed on: the name of the user who has given it, and has written the greeting. */
  giver?: string;
}

/** A gift, as users see it who open its link. In spite of its name, `list` is the gift itself. */
export interface SharedGift {
  /**
   * `sendOrder` contains the goods that this user has got or that are passed on to them; else all goods of the gift.
   */
  list: GiftWithGreeting & { sendOrder: { detail: GiftLine[] }[] };
  /** 1: the gift has several goods. */
  is_big_gift: 0 | 1;
  /** 0: the draw is still to come. */
  open_status: 0 | 1;
  /** 1: the user has got something. */
  status: 0 | 1;
  /** The name of the goods that the user has got, or can get. */
  win_goods_name: string;
  user?: Sender;
  /** The number of days after which unclaimed goods are returned to the giver. */
  refund_day?: number;
  /** 1: the user is the giver. */
  is_mine?: 0 | 1;
  /** 1: the user has taken part; for goods that were passed on (`turn_no`): the user has accepted them. */
  is_join?: 0 | 1;
  /**
   * Set if the link offers this user nothing more. 1: all goods are taken, maybe by this user, or the winners are
   * drawn. 2: the goods were returned to the giver, even if this user had them. 3: this user has passed them on.
   */
  is_over?: 0 | 1 | 2 | 3;
  /** 1: other users can still take part with the same link. */
  is_share?: 0 | 1;
  /** Set if the answer is about goods that were passed on, and not about the whole gift. */
  turn_no?: string;
}

/**
 * A gift as the user who opens its link should see it. Some servers answer the whole gift to a link for passed-on goods
 * (`turn_no`): then the state of the gift doesn't apply to these goods, and is left out.
 */
export const withoutStateOfWholeGift = (gift: SharedGift, turn_no?: string): SharedGift =>
  turn_no && !gift.turn_no ? { ...gift, is_over: undefined, is_join: undefined } : gift;

/** Whether there is no draw to wait for. */
export const isGiftOpened = ({ open_status, is_over, list: { type } }: SharedGift) =>
  Boolean(open_status || is_over || type === 'direct_open');

type Shared = Gift & {
  /** The code of goods that were passed on. */
  turn_no?: string;
};

export const sharedGift = mall<Shared, SharedGift>('gift.gift', { gone: '礼物不存在', method: 'GET' });

/**
 * Takes part in a gift, or accepts goods that were passed on. Answers the `id` of the user's `TakenGift`, or 0 if other
 * users were faster.
 */
export const joinGift = mall<Shared, { id: number }>('gift.join');

/**
 * Whether the user has received goods, directly or in a draw. For gifts without a draw, some servers also send `status`
 * 2: other users were faster.
 */
export const hasReceived = ({ status, list: { type } }: SharedGift) =>
  type === 'direct_open' ? status === 1 : Boolean(status);
/** Whether the user has received goods, and neither returned them (2) nor passed them on (3). */
export const stillHasGift = (gift: SharedGift) => hasReceived(gift) && (gift.is_over ?? 0) < 2;

/** The message if nobody can take part in a gift any more. `isTurned`: the link is for goods that were passed on. */
export const overText = (
  { is_over, list: { type } }: Pick<SharedGift, 'is_over' | 'list'>,
  isTurned = false,
) => {
  if (is_over === 2) return '礼物已退回';
  return isTurned ? '礼物已被领取' : type === 'direct_open' ? '礼物已被抢光' : '已经开奖了';
};

/** The time of a draw: "10月10日 9:05:00 开奖" */
export function openingText(open_time = '') {
  const [, month, day] = open_time.slice(0, 10).split('-');
  return `${month}月${day}日 ${open_time.slice(11, 16).replace(/^0/, '')}:00 开奖`;
}

interface ReceivedTexts {
  /** The headline, the line below it, and the label on the picture. */
  big: string;
  small: string;
  status: string;
}

/**
 * The texts after taking part, for the page plugins/gift/receive/receive. `pageStatus` is its parameter `status`. "1":
 * the texts tell the result, "0": they only name the goods, as after accepting goods that were passed on.
 */
export function receivedTexts(shared: SharedGift, pageStatus: string): ReceivedTexts {
  const { type, open_num, open_time } = shared.list;
  if (shared.is_over === 2) return { big: '礼物已退回', small: '', status: '已退回' };
  if (shared.is_over === 3) return { big: '礼物已转赠', small: '', status: '已转赠' };
  const drawText = type === 'time_open' ? openingText(open_time) : '';
  if (pageStatus === '0') return { big: shared.win_goods_name, small: drawText, status: '' };
  if (type === 'direct_open')
    return hasReceived(shared)
      ? { big: '礼物领取成功', small: '', status: '已领取' }
      : { big: '礼物已被抢光', small: '', status: '已抢光' };
  if (!shared.open_status)
    return { big: '参与成功，等待开奖', small: drawText || `满${open_num}人开奖`, status: '' };
  return hasReceived(shared)
    ? { big: '恭喜你，中奖了', small: '', status: '中奖了' }
    : { big: '很遗憾，你未中奖', small: '', status: '未中奖' };
}

/** The state of a gift whose draw is still to come. */
export const TO_BE_DRAWN = 6;

/**
 * The state of a gift. 1: to be accepted or claimed, 2: sent, 3: to be sent or picked up, 4: not won, 5: returned or
 * passed on, 6: waiting for the draw, 7: done.
 */
export type GiftState = 1 | 2 | 3 | 4 | 5 | 6 | 7;
const tones: Record<GiftState, Tone> = {
  1: 'waiting',
  2: 'moving',
  3: 'waiting',
  4: 'ended',
  5: 'ended',
  6: 'waiting',
  7: 'done',
};
export const giftTone = (state?: GiftState): Tone => (state ? tones[state] : 'waiting');

/** The deadline for claiming a gift: "1月2日18:35前填写地址" */
export const claimText = (until: string) => `${dayText(until.slice(0, 10))}${until.slice(11, 16)}前填写地址`;

/** A gift that the user has sent. */
export interface SentGift extends GiftChoice {
  id: number;
  /** The state in words. */
  status: string;
  status_num?: GiftState;
  /** 1: the gift has several goods. */
  is_big_gift: 0 | 1;
  /** The number of pieces. */
  num: number;
  sendOrder: { order_no: string; total_pay_price: Yuan; detail: ListedLine[] }[];
}

/** A gift that the user takes part in, or has got. */
export interface TakenGift {
  id: number;
  gift_id: number;
  /** Missing until the user has claimed it. */
  order_no?: string;
  /** The state in words. */
  status: string;
  status_num: GiftState;
  /** The deadline for claiming it with an address; then it is returned to the giver. */
  claim_until?: string;
  /** The user has claimed it, and hasn't paid the freight yet. */
  notPayOrder: boolean;
  is_big_gift: 0 | 1;
  detail: ListedLine[];
  giftLog: GiftWithGreeting;
  sendUser: Sender;
  /** The order with which the user has claimed it. */
  giftOrder?: { order_id: number }[];
}

/** The way of opening a gift as a text: "满人开奖 满5人开奖". For the giver, direct gifts are named differently. */
export function methodText({ type, open_num, open_time }: GiftChoice, isSender = false) {
  if (type === 'num_open') return `满人开奖${open_num ? ` 满${open_num}人开奖` : ''}`;
  if (type === 'time_open') return `定时开奖 ${open_time}`;
  return isSender ? '直接送礼' : '直接开奖';
}

export type GiftStep = '转赠礼物' | '填写地址' | '确认收货' | '去支付';
/** The buttons for a gift that the user has got, in their order. */
export function giftButtons({
  status_num,
  notPayOrder,
}: Partial<Pick<TakenGift, 'status_num' | 'notPayOrder'>>): GiftStep[] {
  if (notPayOrder) return ['去支付'];
  const isToBeClaimed = status_num === 1;
  const isSent = status_num === 2;
  if (isToBeClaimed) return ['转赠礼物', '填写地址'];
  return isSent ? ['确认收货'] : [];
}

const listOf = <Told>(key: string) =>
  mall<{ page: number; size?: number }, MallPage<Told>>(key, { method: 'GET' });
export const sentGifts = listOf<SentGift>('gift.send_list');
/** The gifts that the user has won in draws. */
export const wonGifts = listOf<TakenGift>('gift.my_win');
/** All gifts that the user has taken part in, also those without a draw. */
export const joinedGifts = listOf<TakenGift>('gift.my_join');

/**
 * One receiver's part of a gift, as the giver sees it: the receiver and the state, but not the address. Its goods are
 * in `detail`. Some servers don't tell the receivers: they send the lines of the gift in place of these parts.
 */
export interface GiftShare extends Partial<GiftLine> {
  /** Missing until someone has got it. */
  user?: Person;
  status?: string;
  status_num?: GiftState;
  detail?: GiftLine[];
}
/** A single gift with the fields that it has in lists. Some servers leave out all of these fields. */
type AsListed<T> = T | { [key in keyof T]?: undefined };

interface SentGiftTold
  extends Omit<SentGift, 'sendOrder'>, Partial<Pick<GiftWithGreeting, 'bless_word' | 'bless_music'>> {
  created_at?: string;
  order_no: string;
  total_pay_price: Yuan;
  /** The part of the price that was refunded. */
  refund_price?: Yuan;
  /** 1: some of the gift can still be taken with its link. */
  is_share?: 0 | 1;
}
export type SentGiftDetail = AsListed<SentGiftTold> & { detail: GiftShare[] };
export const sentGift = mall<Gift, { detail: SentGiftDetail }>('gift.send_detail', {
  gone: { detail: '礼物不存在' },
  method: 'GET',
});

export type TakenGiftDetail = AsListed<Omit<TakenGift, 'detail'>> & {
  created_at?: string;
  /** In lists `goods_info` is a JSON text; here it has the ids of the chosen options. */
  detail: (GiftLine & { goods_info: { attr_id: number; attr_group_id: number }[] })[];
  /** The order with which the user has claimed it. */
  order?: OrderInFull;
};
/** Tells the user's part in a gift: `user_order_id` is the `id` of a `TakenGift`. */
type Taken = { user_order_id: number | string };
interface TakenTold {
  detail: TakenGiftDetail;
  /** The ids of the notifications about the delivery. */
  template_message_captain: string[];
}
export const wonGift = mall<Taken, TakenTold>('gift.win_detail', {
  gone: { detail: '礼物不存在' },
  method: 'GET',
});
export const joinedGift = mall<Taken, TakenTold>('gift.join_detail', {
  gone: { detail: '礼物不存在' },
  method: 'GET',
});

/** Passes on the goods of a `TakenGift` (`id`): the link with `turn_no` lets another user accept them. */
export const passOnGift = mall<{ id: number | string }, { turn_no: string }>('gift.turn', {
  method: 'GET',
  changes: true,
});

/** A line of a claim; `user_order_id` is the `id` of the `TakenGift` with the goods. */
export type ClaimLine = SubmitGoodsItem & { user_order_id: number };

/** The order with which a user claims a gift. */
interface ClaimForm<Entry> extends Omit<OrderForm, 'name' | 'mobile' | 'list'> {
  list: (OrderShopForm & Entry)[];
}
/** The call requires a distance of the delivery, but the app doesn't measure it. */
type Unmeasured = { distance: 0 };
/** Each line has the answers to the form of its goods, or null if there is no form. */
type Answered = { goods_list: Required<Pick<SubmitGoodsItem, 'form_data'>>[] };

export const claimPreview = mall<{ form_data: ClaimForm<Unmeasured> }, OrderPreview>('gift.preview');
/**
 * Orders the goods. `address` is the person who receives them: for a delivery the one in the chosen address, at a store
 * the one who picks them up.
 */
export const claimGift = mall<
  { form_data: ClaimForm<Answered> & { address: { name?: string; mobile?: string } } },
  Submitted
>('gift.convert');

/** A poster with a QR code that opens the gift, or the goods that are passed on. */
export const giftPoster = mall<Shared, Poster>('gift.poster', { method: 'GET' });
