import type { RewardKind } from '@/resources/mall/plugins/fission';

/** A reward that an invitation offers, as the operator has set it up. */
export interface Prize {
  kind: RewardKind;
  /** The number of invited friends that it takes; 0 for the first reward, which everybody gets. */
  people: number;
  /** In yuan or points; of two values, a random amount between them. */
  amount?: number | [least: number, most: number];
  /** The beginning of the name of the coupon, the card or the goods. */
  what?: string;
  /** A picture of the prize alone, if the goods' own picture shows other things, too. */
  picture?: string;
}

/** An activity in which users get rewards for inviting friends (邀请有礼). */
interface Invitation {
  name: string;
  /** The day on which it ends, counted from the first start. */
  ends: number;
  /** The number of places in the page's grid, which shows friends and rewards. */
  number: number;
  prizes: Prize[];
}

/** The first reward, for taking part, and those for a number of friends. */
const [first, ...others]: Prize[] = [
  { kind: 'cash', people: 0, amount: [1, 5] },
  { kind: 'coupon', people: 2, what: '新客立减券' },
  { kind: 'balance', people: 6, amount: 10 },
  { kind: 'goods', people: 10, what: '手工三鲜水饺', picture: '/images/mall/fission/dumpling.png' },
  { kind: 'cash', people: 14, amount: 20 },
  { kind: 'integral', people: 20, amount: 500 },
  { kind: 'card', people: 30, what: '街角奶茶兑换卡' },
];

/** The running invitation; it is repeated when it ends. */
export const runningInvitation: Invitation = {
  name: '年货节邀邻居拆红包',
  ends: 90,
  number: 33,
  prizes: [first!, ...others],
};

/** The first rewards of the friends whom the demo resident has invited, in yuan, the earliest first. */
export const friendsFirstRewards = [2, 1.5, 3.2, 1, 2.6, 1.8, 2.2];

/** Past invitations. The demo resident has won all rewards, and not claimed those of the kinds in `open`. */
export const pastInvitations: (Invitation & { open: RewardKind[] })[] = [
  {
    name: '冬至邀邻居吃水饺',
    ends: -2,
    number: 15,
    open: ['goods', 'cash'],
    prizes: [
      { kind: 'goods', people: 0, what: '现摘蜜橘' },
      { kind: 'goods', people: 3, what: '手工三鲜水饺' },
      { kind: 'cash', people: 8, amount: 20 },
    ],
  },
  ...(
    [
      ['国庆邀邻居拆红包', -84, ['card']],
      ['中秋邀邻居拆红包', -96, ['cash']],
      ['暑假邀邻居拆红包', -128, []],
      ['端午邀邻居拆红包', -187, ['goods']],
    ] as [string, number, RewardKind[]][]
  ).map(([name, ends, open]) => ({
    name,
    ends,
    open,
    number: 21,
    // The first reward has a fixed amount here, which the demo resident has won.
    prizes: [{ ...first!, amount: 3 }, ...others.filter(({ kind }) => kind !== 'cash')],
  })),
];
