import { mall, type PageAsked } from '../../base/call';
import { moneyText } from '../../base/format';
import type { GoodsAttr, GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import { isPercentage, type CouponType } from '../people/coupon';
import type { Poster } from '../posters/poster';

// Exchange codes bring rewards, such as goods or coupons, to the first user who enters them. They are sold on gift
// cards. The user first redeems the code, and then claims its rewards.

/** How many days a code is valid. */
export const CODE_DAYS = 365;

/** The fields of a code's reward, by its kind. */
interface RewardFields {
  goods: {
    goods_info: { cover_pic: string; name: string; attr_str: string };
    goods_num: number;
    /** The chosen variant, as orders need it. */
    attr: GoodsAttr['attr_list'];
    attr_id: number;
  };
  /** Cards with a number of uses (`number`), which clerks redeem in the store. */
  card: { card_info: { pic_url: string; name: string; number: number }; card_num: number };
  coupon: {
    /** The fields as in `CouponRecord`. */
    coupon_info: {
      name: string;
      type: CouponType;
      discount: string;
      discount_limit: string;
      sub_price: string;
      min_price: string;
    };
    coupon_num: number;
  };
  /** Points, and money for the balance. */
  integral: { name: string; integral_num: number };
  balance: { name: string; balance: string };
  /** Some days of the paid member card; `discount` is the price for its holders, in tenths. */
  svip: { name: string; svip_info: { discount: string } };
}
export type CodeRewardKind = keyof RewardFields;

/** Whether a reward is claimed, and what the user got. */
interface ClaimState {
  id: number;
  /** 1: the user has claimed it. */
  is_send: 0 | 1;
  /**
   * The ids of the goods, and of the coupon or card that the user got by claiming the reward; 0 or empty if it has
   * none.
   */
  goods_id: number;
  user_coupon_id: number | '';
  user_card_id: number | '';
}
export type CodeReward = {
  [Kind in CodeRewardKind]: { type: Kind } & RewardFields[Kind] & ClaimState;
}[CodeRewardKind];

/** A code with its rewards. */
export interface CodeContents {
  code: string;
  /** 1: the user has redeemed the code. */
  exchange: 0 | 1;
  /** 0: the user gets all rewards, 1: they choose one. */
  mode: 0 | 1;
  /** The time at which the code was redeemed. */
  r_raffled_at: string;
  list: CodeReward[];
}

/** The letters and digits of a typed code, without spaces and hyphens. */
export const normalizeCode = (typed: string) =>
  typed
    .normalize('NFKC')
    .toUpperCase()
    .replace(/[^A-Z\d]/g, '');
/** The code in groups of four: "LLSC-8842-6107" */
export const formatCode = (plain: string) => plain.match(/.{1,4}/g)?.join('-') ?? '';

/** The minimum amount of an order. */
const thresholdText = (min_price: string) => (Number(min_price) ? `￥${Number(min_price)}` : '任意金额');

/** A coupon's value as a text: "9折 满￥59可用", "￥20 满任意金额可用" */
export function couponWorth(coupon: RewardFields['coupon']['coupon_info']) {
  const { discount, discount_limit, sub_price, min_price } = coupon;
  const condition = `满${thresholdText(min_price)}可用`;
  if (!isPercentage(coupon)) return `￥${Number(sub_price)} ${condition}`;
  return `${Number(discount)}折 ${condition}${Number(discount_limit) ? ` 优惠上限￥${Number(discount_limit)}` : ''}`;
}

/** The texts of a reward: its name, its conditions, and its quantity; for a member card the discount. */
export function rewardWords(reward: CodeReward): { name: string; note: string; amount: string } {
  switch (reward.type) {
    case 'goods':
      return {
        name: reward.goods_info.name,
        note: reward.goods_info.attr_str,
        amount: `x${reward.goods_num}`,
      };
    case 'card':
      return {
        name: reward.card_info.name,
        note: `剩余${reward.card_info.number}次`,
        amount: `x${reward.card_num}`,
      };
    case 'coupon':
      return {
        name: reward.coupon_info.name,
        note: couponWorth(reward.coupon_info),
        amount: `x${reward.coupon_num}`,
      };
    case 'integral':
      return { name: reward.name, note: '', amount: String(reward.integral_num) };
    case 'balance':
      return { name: reward.name, note: '', amount: `￥${moneyText(reward.balance)}` };
    case 'svip':
      return { name: reward.name, note: '', amount: `${Number(reward.svip_info.discount)}折` };
  }
}

// Codes are as good as money, and servers log URLs: so codes are sent by POST. The exceptions are `giftCard` and
// `giftCardPoster`, for which the mall expects GET requests.
type Code = { code: string };

export interface ExchangeSetting {
  /** 1: there are rules. */
  is_rules: 0 | 1;
  rules: string;
  /** 1: the page for codes has a link to the gift cards, with this picture. */
  is_to_gift: 0 | 1;
  to_gift_pic: string;
  /** 1: the page with the gift cards has a link to the page for codes, with this picture. */
  is_to_exchange: 0 | 1;
  to_exchange_pic: string;
}
export const exchangeSetting = mall<void, ExchangeSetting>('exchange.setting', { method: 'GET' });

/** The rewards of a code. Once it is redeemed, only its user sees them. */
export const codeContents = mall<Code, CodeContents>('exchange.code', {
  changes: false,
  gone: '兑换码不存在',
});

/** Redeems a code for the user. `reward_id` is the reward that the user has chosen, or 0 if they get all (`mode` 0). */
export const redeemCode = mall<Code & { reward_id: number }, CodeContents>('exchange.redeem');

/** Claims one reward; if it is goods, the `token` is needed to order them. */
export const claimFromCode = mall<Code & { reward_id: number }, { token: string }>('exchange.claim', {
  once: true,
});

/** The state of a reward that the user has got from a code. */
export interface OwnReward extends Code, Pick<ClaimState, 'is_send'> {
  /** A text about the delivery, such as "免运费", which replaces the one for buyers of the goods. */
  shipping?: string;
}
/** Loads a reward by its id, which needs no secrecy: only the reward's owner gets an answer. */
export const ownReward = mall<{ reward_id: number | string }, OwnReward>('exchange.reward', {
  method: 'GET',
});

/** A code that the user has redeemed, in a list. */
export interface RedeemedCode extends Code {
  /** 1: all rewards are claimed, 2: some aren't claimed yet. */
  status: 1 | 2;
  /** The number of rewards that aren't claimed yet. */
  last_num: number;
  r_raffled_at: string;
}
export const redeemedCodes = mall<PageAsked, MallPage<RedeemedCode>>('exchange.records', { method: 'GET' });

/** Gift cards on sale. */
export const giftCards = mall<PageAsked & { keyword?: string }, MallPage<MallGoods>>('exchange.index', {
  method: 'GET',
});

/** A gift card on sale. Some servers leave out `rewards` and `mode`: then its page doesn't list the rewards. */
export interface GiftCardGoods extends GoodsDetail, Partial<Pick<CodeContents, 'mode'>> {
  rewards?: CodeReward[];
}
export const giftCardGoods = mall<{ id: number | string }, { goods: GiftCardGoods }>('exchange.detail', {
  gone: { goods: '礼品卡不存在' },
  method: 'GET',
});

/** The states of a gift card. Servers may have others: all but "unused" and "used" mean that the card is worthless. */
export type GiftCardStatus = 'unused' | 'used' | 'invalid' | 'refunded';

/** A gift card that the user has bought. */
export interface OwnGiftCard extends Code {
  cover_pic: string;
  name: string;
  created_at: string;
  status: GiftCardStatus;
}
export const ownGiftCards = mall<PageAsked, MallPage<OwnGiftCard>>('exchange.my_list', { method: 'GET' });

/** A gift card, as its owner sees it, or another user who has its link. */
export interface GiftCard extends Code {
  goods_attr: Pick<
    GoodsDetail,
    'id' | 'name' | 'cover_pic' | 'pic_url' | 'detail' | 'app_share_title' | 'app_share_pic'
  >;
  /** Some servers leave it out, or send a number. */
  status?: GiftCardStatus;
  /** The end of its validity. */
  end_time?: string;
  /** 1: the user has redeemed it. */
  is_mine?: 0 | 1;
}
/**
 * Whether the app lets the user try to redeem a gift card. If the server sends no status, or a number, the answer is
 * yes: the server refuses invalid codes anyway.
 */
export const canRedeem = ({ status = 'unused' }: Pick<GiftCard, 'status'>) =>
  status === 'unused' || !Number.isNaN(Number(status));

export const giftCard = mall<Code, GiftCard>('exchange.me_detail', { gone: '礼品不存在', method: 'GET' });

export const giftCardPoster = mall<Code, Poster>('exchange.qrcode', { method: 'GET' });
