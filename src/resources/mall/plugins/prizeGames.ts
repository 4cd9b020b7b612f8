import { mall } from '../../base/call';
import type { SubmitMchEntry } from '../orders/checkout';
import type { GoodsAttr } from '../goods/goods';

/** The prize games: "pond", a grid of nine fields, and "scratch", a scratch card. */
export const games = ['pond', 'scratch'] as const;
export type Game = (typeof games)[number];
/** The page after a payment also looks up names that the server sends (`give_type`): these may be any text. */
export const gameNames: Record<string, string | undefined> = {
  pond: '九宫格',
  scratch: '刮刮卡',
} satisfies Record<Game, string>;

/** Orders bring chances for a game: one for every `each` cents paid for goods, and at most `most` per day. */
export const ORDER_CHANCES = { game: 'scratch' as Game, each: 50_00, most: 3 };

/**
 * The types of prizes, by the servers' codes. The winner has to order goods; balance, points and coupons are credited
 * at once. `none`: the user wins nothing.
 */
export const prizeTypes = { balance: 1, integral: 2, coupon: 3, goods: 4, none: 5 } as const;
export type PrizeType = (typeof prizeTypes)[keyof typeof prizeTypes];

export interface Prize {
  name: string;
  pic_url: string;
  type: PrizeType;
}

/** A game, as its page shows it. */
export interface GameTold {
  title: string;
  /** The number of chances that the user has left. */
  num: number;
  /** The eight prizes; in the grid the light moves around them in this order, clockwise. */
  prizes: Prize[];
  rule: string;
  /** The ways to get more chances. */
  ways: { name: string; note: string; page_url: string }[];
}

export const gameIndex: Record<Game, ReturnType<typeof mall<void, GameTold>>> = {
  pond: mall('pond.index', { method: 'GET' }),
  scratch: mall('scratch.index', { method: 'GET' }),
};

/** A prize that the user has won. */
export interface PrizeLog {
  id: number;
  name: string;
  created_at: string;
  /** Each game has its own codes: use `isReceived`. */
  status: number;
  type: PrizeType;
  /** The goods to be ordered, with their variant. */
  goods?: { id: number; attr_list: GoodsAttr['attr_list']; attr_id: number } | null;
}

/** The result of a game. */
export interface Draw {
  /** The position of the drawn prize in `prizes`. */
  place: number;
  /** Null if nothing was won. */
  won: PrizeLog | null;
}
export const drawPrize: Record<Game, ReturnType<typeof mall<void, Draw>>> = {
  pond: mall('pond.draw', { once: true }),
  scratch: mall('scratch.draw', { once: true }),
};

/**
 * The prizes that the user has won, in pages of twenty, or of `size`, newest first. The servers answer a record with
 * the list for `pond`, and the bare list for `scratch`.
 */
export const prizesWon = {
  pond: mall<{ page: number; size?: number }, { list: PrizeLog[] }>('pond.prize', { method: 'GET' }),
  scratch: mall<{ page: number; size?: number }, PrizeLog[]>('scratch.prize', { method: 'GET' }),
};

/** The `status` of prizes that were credited or ordered: each game has its own code for it. */
export const receivedStatus: Record<Game, number> = { pond: 1, scratch: 2 };
export const isGoods = ({ type }: PrizeLog) => type === prizeTypes.goods;
export const isReceived = (game: Game, { status }: PrizeLog) => status === receivedStatus[game];

/** The data that the checkout page needs to order goods that are a prize. */
export const orderOfPrize = (game: Game, { id, goods }: PrizeLog): SubmitMchEntry[] => [
  {
    mch_id: 0,
    // "pond_id" or "scratch_id": the prize that the order is for.
    [`${game}_id`]: id,
    // `cat_id` is 0 in every order.
    goods_list: [
      { id: goods!.id, attrs: goods!.attr_list, num: 1, cat_id: 0, goods_attr_id: goods!.attr_id },
    ],
  },
];
