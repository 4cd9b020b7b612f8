import { mall, type PageAsked } from '../../base/call';
import { moneyText } from '../../base/format';
import type { GoodsAttr, GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import { isDiscount, type CouponType } from '../people/coupon';
import type { Poster } from '../posters/poster';

/** Codes that are worth something to whoever redeems them first, and the gift cards on which they are sold. */

/** How many days a code can be redeemed. */
export const CODE_DAYS = 365;

/** What a code holds, by its kind. The second part comes once it has been claimed. */
interface Kinds {
  goods: {
    goods_info: { cover_pic: string; name: string; attr_str: string };
    goods_num: number;
    /** How they are ordered. */
    attr: GoodsAttr['attr_list'];
    attr_id: number;
  };
  card: { card_info: { pic_url: string; name: string; number: number }; card_num: number };
  coupon: {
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
  integral: { name: string; integral_num: number };
  balance: { name: string; balance: string };
  /** Days of the member card, with the least that its holders pay. */
  svip: { name: string; svip_info: { discount: string } };
}
export type CodeRewardKind = keyof Kinds;

interface Claimed {
  id: number;
  /** 1: it has been claimed. */
  is_send: 0 | 1;
  /** What there is to see of it then; 0 and empty for nothing. */
  goods_id: number;
  user_coupon_id: number | '';
  user_card_id: number | '';
}
export type CodeReward = { [K in CodeRewardKind]: { type: K } & Kinds[K] & Claimed }[CodeRewardKind];

export interface CodeContents {
  code: string;
  /** 1: the caller has redeemed it. */
  exchange: 0 | 1;
  /** 0: all of it can be had. 1: one thing can be picked. */
  mode: 0 | 1;
  r_raffled_at: string;
  list: CodeReward[];
}

/** Codes are typed from paper, and with any keyboard: only their letters and digits count. */
export const plainCode = (typed: string) =>
  typed
    .normalize('NFKC')
    .toUpperCase()
    .replace(/[^A-Z\d]/g, '');
/** "LLSC-8842-6107" */
export const writtenCode = (plain: string) => plain.match(/.{1,4}/g)?.join('-') ?? '';

const threshold = (min_price: string) => (Number(min_price) ? `￥${Number(min_price)}` : '任意金额');

/** "9折 满￥59可用", "￥20 满任意金额可用" */
export function couponWorth(coupon: Kinds['coupon']['coupon_info']) {
  const { discount, discount_limit, sub_price, min_price } = coupon;
  const from = `满${threshold(min_price)}可用`;
  if (!isDiscount(coupon)) return `￥${Number(sub_price)} ${from}`;
  return `${Number(discount)}折 ${from}${Number(discount_limit) ? ` 优惠上限￥${Number(discount_limit)}` : ''}`;
}

/** A reward in words: what it is, what holds for it, and how many there are of it. */
export function rewardWords(reward: CodeReward): { name: string; note: string; pieces: string } {
  switch (reward.type) {
    case 'goods':
      return {
        name: reward.goods_info.name,
        note: reward.goods_info.attr_str,
        pieces: `x${reward.goods_num}`,
      };
    case 'card':
      return {
        name: reward.card_info.name,
        note: `剩余${reward.card_info.number}次`,
        pieces: `x${reward.card_num}`,
      };
    case 'coupon':
      return {
        name: reward.coupon_info.name,
        note: couponWorth(reward.coupon_info),
        pieces: `x${reward.coupon_num}`,
      };
    case 'integral':
      return { name: reward.name, note: '', pieces: String(reward.integral_num) };
    case 'balance':
      return { name: reward.name, note: '', pieces: `￥${moneyText(reward.balance)}` };
    case 'svip':
      return { name: reward.name, note: '', pieces: `${Number(reward.svip_info.discount)}折` };
  }
}

// Codes are as good as money, and addresses stand in logs: only cards that somebody holds are asked for by one.
type Code = { code: string };

export interface ExchangeSetting {
  is_rules: 0 | 1;
  rules: string;
  /** The way from the codes to the cards, and back. */
  is_to_gift: 0 | 1;
  to_gift_pic: string;
  is_to_exchange: 0 | 1;
  to_exchange_pic: string;
}
export const exchangeSetting = mall<void, ExchangeSetting>('exchange.setting', { method: 'GET' });

/** What a code holds, before somebody has redeemed it, and afterwards for them. It changes nothing. */
export const codeContents = mall<Code, CodeContents>('exchange.code', {
  changes: false,
  gone: '兑换码不存在',
});

/** The code is the caller's from then on. Where one thing can be picked, `reward_id` is that. */
export const redeemCode = mall<Code & { reward_id: number }, CodeContents>('exchange.redeem');

/** Hands one reward out; goods are ordered with the `token`. */
export const claimFromCode = mall<Code & { reward_id: number }, { token: string }>('exchange.claim', {
  once: true,
});

/** How a reward stands that a code has brought the caller. */
export interface OwnReward extends Code, Pick<Claimed, 'is_send'> {
  /** How goods come home, in words, where that is another way than their buyers have. */
  shipping?: string;
}
/** Its number is no secret, for it is theirs alone. */
export const ownReward = mall<{ reward_id: number | string }, OwnReward>('exchange.reward', {
  method: 'GET',
});

export interface RedeemedCode extends Code {
  /** 2: some of it is still to be claimed. */
  status: 1 | 2;
  last_num: number;
  r_raffled_at: string;
}
export const redeemedCodes = mall<PageAsked, MallPage<RedeemedCode>>('exchange.records', { method: 'GET' });

/** Cards on sale. */
export const giftCards = mall<PageAsked & { keyword?: string }, MallPage<MallGoods>>('exchange.index', {
  method: 'GET',
});

/** A card on sale, with what it holds. */
export interface GiftCardGoods extends GoodsDetail, Partial<Pick<CodeContents, 'mode'>> {
  rewards?: CodeReward[];
}
export const giftCardGoods = mall<{ id: number | string }, { goods: GiftCardGoods }>('exchange.detail', {
  gone: { goods: '礼品卡不存在' },
  method: 'GET',
});

/** Servers may know others: whatever is neither unused nor used is worth nothing any more. */
export type GiftCardStatus = 'unused' | 'used' | 'invalid' | 'refunded';

/** A card that the caller has bought. */
export interface OwnGiftCard extends Code {
  cover_pic: string;
  name: string;
  created_at: string;
  status: GiftCardStatus;
}
export const ownGiftCards = mall<PageAsked, MallPage<OwnGiftCard>>('exchange.my_list', { method: 'GET' });

/** A card as its holder sees it, and whoever has its link. */
export interface GiftCard extends Code {
  goods_attr: Pick<
    GoodsDetail,
    'id' | 'name' | 'cover_pic' | 'pic_url' | 'detail' | 'app_share_title' | 'app_share_pic'
  >;
  /** Some servers leave it out, or have a number for it. */
  status?: GiftCardStatus;
  /** Until when it can be redeemed. */
  end_time?: string;
  /** 1: the caller has redeemed it. */
  is_mine?: 0 | 1;
}
/** Where nobody says how a card stands, in a word, its code is asked: it refuses what is over. */
export const canRedeem = ({ status = 'unused' }: Pick<GiftCard, 'status'>) =>
  status === 'unused' || !Number.isNaN(Number(status));

export const giftCard = mall<Code, GiftCard>('exchange.me_detail', { gone: '礼品不存在', method: 'GET' });

export const giftCardPoster = mall<Code, Poster>('exchange.qrcode', { method: 'GET' });
