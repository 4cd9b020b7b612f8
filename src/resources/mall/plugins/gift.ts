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
import { goesNowhere } from '../orders/parcel';
import type { Theme } from '../pages/config';
import { kindOf, type GoodsDetail, type GoodsFilter, type MallGoods, type MallPage } from '../goods/goods';
import type { OrderInFull } from '../orders/order';
import type { Poster } from '../posters/poster';
import type { SaleEntry } from '../sale';

declare module '../orders/order' {
  interface SaleOfOrder {
    /** What it was ordered for. */
    gift_id?: number;
  }
}

const withGift = ({ gift_id }: Record<string, unknown>) => ({ pay_data: JSON.stringify({ gift_id }) });

/** Paid by one, received by others. */
export const gift: SaleEntry = {
  tag: '社交送礼',
  receiverPaysWay: true,
  video: () => ({ is_share: 1 }),
  calls: { payment: 'gift.pay_data' },
  afterPaying: {
    paid: (payment) => ['plugins/gift/share/share', withGift(payment)],
    unpaid: (payment) => ['plugins/gift/index/index', withGift(payment)],
    // Among the gifts it stands only once it is paid.
    unsure: () => ['pages/order/index/index', { status: 0 }],
  },
  orders: {
    isFinal: true,
    // Whoever gets it has an order of their own. Only the giver reads the number.
    isNothingSent: (order) => goesNowhere(order) || Boolean(order.plugin_data.gift_id),
    ways: ({ plugin_data: { gift_id } = {}, is_pay }) =>
      gift_id && is_pay ? [['查看礼物', ['plugins/gift/detail/detail', { gift_id, status: 0 }]]] : [],
  },
};

/** The colours that its pages can wear, by the number that the mall knows them by. */
export const giftThemes: Record<number, string> = {
  1: 'streamer-gold-gift',
  2: 'romantic-powder-gift',
  3: 'taste-red-gift',
  4: 'elegant-purple-gift',
  5: 'fresh-green-gift',
  6: 'business-blue-gift',
};

/** A number that nobody knows has the first one's. */
export const giftTheme = (id: number | string) => giftThemes[Number(id)] ?? giftThemes[1]!;

/** Money travels as text with two decimals, in yuan. */
type Yuan = string;

/** How somebody gets it: whoever comes first, or by a draw at its time, or once enough people have come. */
export const giftMethods = ['direct_open', 'time_open', 'num_open'] as const;
export type GiftMethod = (typeof giftMethods)[number];

export interface GiftConfig {
  /** The title of the page where gifts are packed. */
  title: string;
  theme: { id: number | string };
  theme_color: Theme;
  /** Stands for several things in one gift. */
  big_gift_pic: string;
  /** The ways that are offered; the first is chosen. */
  type: GiftMethod[];
  /** What a gift says whose giver says nothing. */
  bless_word: string;
  /** The rules, as rich text. */
  explain: string;
  /** The title of goods that somebody wishes for. */
  ask_gift: string;
}
export const giftConfig = mall<void, GiftConfig>('gift.config', { method: 'GET' });

/** What can be given away. */
export const giftList = mall<GoodsFilter & { page: number; size?: number }, MallPage<MallGoods>>(
  'gift.list',
  { method: 'GET' },
);
export const giftGoods = mall<{ id: number | string }, { goods: GoodsDetail }>('gift.goods', {
  gone: { goods: '商品不存在' },
  method: 'GET',
});

export const BLESSING_LETTERS = 100;
/** How long it can be when it is spoken. */
export const GREETING_SECONDS = 30;
export const MOST_PEOPLE = 1000;
/** How far ahead a draw can be. */
export const DAYS_AHEAD = 30;

/** How a gift is to be opened. */
export interface GiftChoice {
  type: GiftMethod;
  /** 0: one person gets all of it. 1: each person gets one piece. */
  open_type: 0 | 1;
  open_num?: number;
  /** "2026-12-31 20:00:00" */
  open_time?: string;
}

/** A gift on its way to the checkout page. */
export interface GiftEntry extends SubmitMchEntry, GiftChoice {
  bless_word: string;
  /** Where the uploaded voice is; empty without one. */
  bless_music: string;
}

/** What the chosen way still needs, or why it can't be like that; nothing when it is complete. */
export function whyNotOpened({ type, open_num, open_time }: GiftChoice, now = Date.now()) {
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

/** Paid or not: what a checkout page needs of it. */
export const giftPayment = mall<Submitted, PaymentTold & { gift_id?: number }>('gift.pay_data');

type Gift = { gift_id: number | string };

/** Gives up a gift of the caller's that nobody has paid for. 1: it was paid after all, and stays. */
export const cancelGift = mall<Gift, { is_pay?: 0 | 1 } | null>('gift.cancel', {
  method: 'GET',
  changes: true,
});

/** Some pieces of a gift. Where what they are called and look like isn't said of them, it is of their goods. */
export interface GiftLine {
  goods_id: number;
  /** Their kind. */
  goods_attr_id: number;
  name?: string;
  /** What was chosen, in words: "粉白"; empty where there was nothing to choose. */
  attr?: string;
  num: number;
  cover_pic?: string;
  goods?: { goodsWarehouse: { name?: string; cover_pic?: string } };
}

/** The same in a list, which may say the options as JSON text. */
export interface ListedLine extends GiftLine {
  goods_info?: string;
}
interface GoodsInfo {
  attr_list?: { attr_group_name: string; attr_name: string }[];
  pic_url?: string;
  goods_attr?: { pic_url?: string };
}
type SomeLine = Partial<GiftLine> & { goods_info?: unknown };
const infoOf = ({ goods_info }: SomeLine) => readValue<GoodsInfo>(String(goods_info));

export const nameOf = ({ name, goods }: SomeLine) => name || goods?.goodsWarehouse.name || '';
export function pictureOf(line: SomeLine) {
  const { goods_attr, pic_url } = infoOf(line) ?? {};
  return line.cover_pic || goods_attr?.pic_url || pic_url || (line.goods?.goodsWarehouse.cover_pic ?? '');
}
/** "颜色：粉白" */
export const optionsOf = (line: SomeLine) =>
  infoOf(line)
    ?.attr_list?.filter((option) => kindOf({ attr_list: [option] }))
    .map(({ attr_group_name, attr_name }) => `${attr_group_name}：${attr_name}`)
    .join(' ') ??
  line.attr ??
  '';

export interface GiftLog extends GiftChoice {
  bless_word: string;
  /** A whole address, or empty. */
  bless_music?: string;
}

interface Person {
  nickname: string;
  avatar?: string;
}

/** Who sends a gift, or sends it on. */
interface Sender extends Person {
  /** The name of who has given it, where that is somebody else: the words are theirs. */
  giver?: string;
}

/** A gift as whoever has its link sees it. */
export interface SharedGift {
  /** `sendOrder` has what this is about: what the caller has got, or is sent on, else all of it. */
  list: GiftLog & { sendOrder: { detail: GiftLine[] }[] };
  /** 1: several goods. */
  is_big_gift: 0 | 1;
  /** 0: the draw is still to come. */
  open_status: 0 | 1;
  /** 1: the caller has got something. */
  status: 0 | 1;
  /** What that is, or would be. */
  win_goods_name: string;
  user?: Sender;
  /** After so many days it goes back. */
  refund_day?: number;
  /** The caller has sent it. */
  is_mine?: 0 | 1;
  /** The caller has taken part already; with a `turn_no`: has what was sent on. */
  is_join?: 0 | 1;
  /**
   * Nobody can take part any more. 1: somebody has got it. 2: it has gone back, also from the caller. 3: the caller has
   * sent it on.
   */
  is_over?: 0 | 1 | 2 | 3;
  /** 1: others can still take part, by the same link. */
  is_share?: 0 | 1;
  /** All this holds for what is sent on, as it was asked; else for the whole gift. */
  turn_no?: string;
}

/** Where nothing is known of what is sent on, that the gift is taken doesn't mean that this is. */
export const asLinked = (gift: SharedGift, turn_no?: string): SharedGift =>
  turn_no && !gift.turn_no ? { ...gift, is_over: undefined, is_join: undefined } : gift;

/** Nothing is left to be drawn. */
export const isOpen = ({ open_status, is_over, list: { type } }: SharedGift) =>
  Boolean(open_status || is_over || type === 'direct_open');

type Shared = Gift & {
  /** Of what somebody sends on. */
  turn_no?: string;
};

export const sharedGift = mall<Shared, SharedGift>('gift.gift', { gone: '礼物不存在', method: 'GET' });

/** Takes part, or takes over what is sent on. `id` is the caller's record of it; 0: others were faster. */
export const joinGift = mall<Shared, { id: number }>('gift.join');

/** The caller has got it, or has won it. */
export const hasGot = ({ status, list: { type } }: SharedGift) =>
  type === 'direct_open' ? status === 1 : Boolean(status);
/** The same, as long as they have it. */
export const holds = (gift: SharedGift) => hasGot(gift) && (gift.is_over ?? 0) < 2;

/** Why nobody can take part in a gift any more. */
export const overText = (
  { is_over, list: { type } }: Pick<SharedGift, 'is_over' | 'list'>,
  isTurned = false,
) => {
  if (is_over === 2) return '礼物已退回';
  return isTurned ? '礼物已被领取' : type === 'direct_open' ? '礼物已被抢光' : '已经开奖了';
};

/** "10月10日 9:05:00 开奖" */
export function openingText(open_time = '') {
  const [, month, day] = open_time.slice(0, 10).split('-');
  return `${month}月${day}日 ${open_time.slice(11, 16).replace(/^0/, '')}:00 开奖`;
}

interface ReceivedTexts {
  /** The headline, the line below it, and the word on the picture. */
  big: string;
  small: string;
  status: string;
}

/** What has become of taking part. With `entry` "0" it is about the gift alone, as after taking over. */
export function receivedTexts(told: SharedGift, entry: string): ReceivedTexts {
  const { type, open_num, open_time } = told.list;
  if (told.is_over === 2) return { big: '礼物已退回', small: '', status: '已退回' };
  if (told.is_over === 3) return { big: '礼物已转赠', small: '', status: '已转赠' };
  const opens = type === 'time_open' ? openingText(open_time) : '';
  if (entry === '0') return { big: told.win_goods_name, small: opens, status: '' };
  if (type === 'direct_open')
    return hasGot(told)
      ? { big: '礼物领取成功', small: '', status: '已领取' }
      : { big: '礼物已被抢光', small: '', status: '已抢光' };
  if (!told.open_status)
    return { big: '参与成功，等待开奖', small: opens || `满${open_num}人开奖`, status: '' };
  return hasGot(told)
    ? { big: '恭喜你，中奖了', small: '', status: '中奖了' }
    : { big: '很遗憾，你未中奖', small: '', status: '未中奖' };
}

/**
 * How far something is. 1: to be taken or claimed. 2: on its way. 3: to be sent, or picked up. 4: lost. 5: gone back, or
 * sent on. 6: waits for the draw. 7: done.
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

/** "1月2日18:35前填写地址" */
export const claimText = (until: string) => `${dayText(until.slice(0, 10))}${until.slice(11, 16)}前填写地址`;

/** A gift that the caller has sent. */
export interface SentGift extends GiftChoice {
  id: number;
  /** In words. */
  status: string;
  status_num?: GiftState;
  is_big_gift: 0 | 1;
  /** Pieces. */
  num: number;
  sendOrder: { order_no: string; total_pay_price: Yuan; detail: ListedLine[] }[];
}

/** Something that the caller takes part in, or has got. */
export interface TakenGift {
  id: number;
  gift_id: number;
  /** Once it is claimed. */
  order_no?: string;
  status: string;
  status_num: GiftState;
  /** It goes back then, unless its holder has said where it is to go. */
  claim_until?: string;
  /** It is claimed, and the freight is still to be paid. */
  notPayOrder: boolean;
  is_big_gift: 0 | 1;
  detail: ListedLine[];
  giftLog: GiftLog;
  sendUser: Sender;
  /** The order by which it was claimed. */
  giftOrder?: { order_id: number }[];
}

/** In place of an order's number: "满人开奖 满5人开奖". Whoever sends a gift directly calls it so. */
export function methodText({ type, open_num, open_time }: GiftChoice, isSender = false) {
  if (type === 'num_open') return `满人开奖${open_num ? ` 满${open_num}人开奖` : ''}`;
  if (type === 'time_open') return `定时开奖 ${open_time}`;
  return isSender ? '直接送礼' : '直接开奖';
}

export type GiftStep = '转赠礼物' | '填写地址' | '确认收货' | '去支付';
/** What its holder can do, in the order of the buttons. */
export function giftSteps({
  status_num,
  notPayOrder,
}: Partial<Pick<TakenGift, 'status_num' | 'notPayOrder'>>): GiftStep[] {
  if (notPayOrder) return ['去支付'];
  if (status_num === 1) return ['转赠礼物', '填写地址'];
  return status_num === 2 ? ['确认收货'] : [];
}

const listOf = <Told>(key: string) =>
  mall<{ page: number; size?: number }, MallPage<Told>>(key, { method: 'GET' });
export const sentGifts = listOf<SentGift>('gift.send_list');
/** The draws that the caller has won, and all that they took part in. */
export const wonGifts = listOf<TakenGift>('gift.my_win');
export const joinedGifts = listOf<TakenGift>('gift.my_join');

/**
 * What one person gets of a gift, as its giver sees it: who has it and how far it is, and never where it goes. Without a
 * `detail` it is a line of the gift itself.
 */
export interface GiftShare extends Partial<GiftLine> {
  /** Missing as long as nobody has it. */
  user?: Person;
  status?: string;
  status_num?: GiftState;
  detail?: GiftLine[];
}
/** What a server tells of one gift beside its goods: as much as its list does, or nothing. */
type AsListed<T> = T | { [key in keyof T]?: undefined };

interface SentGiftTold
  extends Omit<SentGift, 'sendOrder'>, Partial<Pick<GiftLog, 'bless_word' | 'bless_music'>> {
  created_at?: string;
  order_no: string;
  total_pay_price: Yuan;
  /** What of that has come back. */
  refund_price?: Yuan;
  /** 1: something can still be taken, by the gift's link. */
  is_share?: 0 | 1;
}
export type SentGiftDetail = AsListed<SentGiftTold> & { detail: GiftShare[] };
export const sentGift = mall<Gift, { detail: SentGiftDetail }>('gift.send_detail', {
  gone: { detail: '礼物不存在' },
  method: 'GET',
});

export type TakenGiftDetail = AsListed<Omit<TakenGift, 'detail'>> & {
  created_at?: string;
  detail: (GiftLine & { goods_info: { attr_id: number; attr_group_id: number }[] })[];
  /** The order by which it was claimed, like any other of the caller's. */
  order?: OrderInFull;
};
type Taken = { user_order_id: number | string };
interface TakenTold {
  detail: TakenGiftDetail;
  /** By which the mall says how far the parcel is. */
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

/** Lets somebody else have what the caller has got, by a link with this number. */
export const turnGift = mall<{ id: number | string }, { turn_no: string }>('gift.turn', {
  method: 'GET',
  changes: true,
});

/** A line of a claim names the caller's record, whose goods and pieces they are. */
export type ClaimLine = SubmitGoodsItem & { user_order_id: number };

/** A claim: the form of an order. */
interface ClaimForm<Entry> extends Omit<OrderForm, 'name' | 'mobile' | 'list'> {
  list: (OrderShopForm & Entry)[];
}
/** 0: nobody has measured it. */
type Unmeasured = { distance: 0 };
type Answered = { goods_list: Required<Pick<SubmitGoodsItem, 'form_data'>>[] };

export const claimPreview = mall<{ form_data: ClaimForm<Unmeasured> }, OrderPreview>('gift.preview');
/** `address` is who picks it up; without a name it is who the chosen address names. */
export const claimGift = mall<
  { form_data: ClaimForm<Answered> & { address: { name?: string; mobile?: string } } },
  Submitted
>('gift.convert');

/** Its code opens the gift, or what is sent on. */
export const giftPoster = mall<Shared, Poster>('gift.poster', { method: 'GET' });
