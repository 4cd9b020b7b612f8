import { mall } from '../../base/call';
import type { SubmitMchEntry } from '../orders/checkout';
import type { GoodsAttr } from '../goods/goods';

/** The games that one can win things in: the turntable, and the scratch card. */
export const games = ['pond', 'scratch'] as const;
export type Game = (typeof games)[number];
export const gameNames: Record<string, string | undefined> = {
  pond: '九宫格',
  scratch: '刮刮卡',
} satisfies Record<Game, string>;

/** An order brings one chance for so many cents that are paid for its goods, and so many a day at most. */
export const ORDER_CHANCES = { game: 'scratch' as Game, each: 50_00, most: 3 };

/** What somebody wins, by the numbers that servers have for it. All but goods are theirs at once; 5 is no luck. */
export const prizeTypes = { balance: 1, integral: 2, coupon: 3, goods: 4, none: 5 } as const;
export type PrizeType = (typeof prizeTypes)[keyof typeof prizeTypes];

export interface Prize {
  name: string;
  pic_url: string;
  type: PrizeType;
}

/** A game as its page shows it. */
export interface GameTold {
  title: string;
  /** How often the caller can still play. */
  num: number;
  /** Eight, as the light runs around them. */
  prizes: Prize[];
  rule: string;
  /** How one gets more chances, and where. */
  ways: { name: string; note: string; page_url: string }[];
}

export const gameIndex: Record<Game, ReturnType<typeof mall<void, GameTold>>> = {
  pond: mall('pond.index', { method: 'GET' }),
  scratch: mall('scratch.index', { method: 'GET' }),
};

/** A prize that somebody has won. */
export interface PrizeLog {
  id: number;
  name: string;
  created_at: string;
  /** The games count differently: see `isHad`. */
  status: number;
  type: PrizeType;
  /** What is ordered, with its kind. */
  goods?: { id: number; attr_list: GoodsAttr['attr_list']; attr_id: number } | null;
}

export interface Draw {
  /** The place of what was drawn, among the prizes. */
  place: number;
  /** None without luck. */
  won: PrizeLog | null;
}
export const drawPrize: Record<Game, ReturnType<typeof mall<void, Draw>>> = {
  pond: mall('pond.draw', { once: true }),
  scratch: mall('scratch.draw', { once: true }),
};

/** Twenty a page, or `size`; the last one first. */
export const prizesWon = {
  pond: mall<{ page: number; size?: number }, { list: PrizeLog[] }>('pond.prize', { method: 'GET' }),
  scratch: mall<{ page: number; size?: number }, PrizeLog[]>('scratch.prize', { method: 'GET' }),
};

/** Whether a prize was handed out, or ordered. */
export const hadStatus: Record<Game, number> = { pond: 1, scratch: 2 };
export const isGoods = ({ type }: PrizeLog) => type === prizeTypes.goods;
export const isHad = (game: Game, { status }: PrizeLog) => status === hadStatus[game];

/** What the checkout page is told of goods that somebody has won. */
export const orderOfPrize = (game: Game, { id, goods }: PrizeLog): SubmitMchEntry[] => [
  {
    mch_id: 0,
    [`${game}_id`]: id,
    goods_list: [
      { id: goods!.id, attrs: goods!.attr_list, num: 1, cat_id: 0, goods_attr_id: goods!.attr_id },
    ],
  },
];
