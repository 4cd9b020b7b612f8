import type { SaleEntry } from '../sale';

declare module '../pages/config' {
  interface SaleSettings {
    vip_card?: VipCard;
  }
}

/** The paid member card, as the mall's configuration has it. */
export interface VipCard {
  /** 1: the mall sells it. */
  permission?: 0 | 1;
  setting?: {
    background?: string;
    /** How its banner looks; without a picture the app draws its own. */
    form?: { background: string; top_bottom_padding: number; buy_bg: string; renew_bg: string };
  };
}

/** Buying the card. */
export const vipCard: SaleEntry = { orders: { isNothingSent: () => true, answers: 'order' } };
