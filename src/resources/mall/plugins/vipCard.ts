import type { SaleEntry } from '../sale';

declare module '../pages/config' {
  interface SaleSettings {
    vip_card?: VipCard;
  }
}

/** The paid member card, in the mall's configuration. */
export interface VipCard {
  /** 1: the mall sells it. */
  permission?: 0 | 1;
  setting?: {
    background?: string;
    /**
     * The design of its banner. `buy_bg` is the picture for users without the card, `renew_bg` for its holders; without
     * a picture the app uses its own.
     */
    form?: { background: string; top_bottom_padding: number; buy_bg: string; renew_bg: string };
  };
}

/** The purchase of the paid member card. Its form belongs to the whole order, not to goods. */
export const vipCard: SaleEntry = { orders: { isNothingSent: () => true, shownForms: 'order' } };
