/** What somebody has from one of the mall's levels. */
export interface MemberRight {
  id: number;
  pic_url: string;
  title: string;
  /** In words. */
  content: string;
}

/** A level of the mall: whoever has bought for enough reaches it. */
export interface MemberLevel {
  id: number;
  /** From 1 on; people without one are at 0. */
  level: number;
  name: string;
  /** Tenths of the price that members pay for goods that are marked: "9.5". */
  discount: string;
  /** From how much on, in yuan. */
  money: string;
  /** Its badge, and the ground of its card. */
  pic_url: string;
  bg_pic_url: string;
  rules: string;
  rights: MemberRight[];
}
