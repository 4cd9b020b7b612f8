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
    /** Not used by the app. */
    background?: string;
    /**
     * The design of the banner that offers the card. The app only uses its pictures: `buy_bg` for users without the
     * card, and `renew_bg` for its holders. If a picture is missing, the banner has the app's own background.
     */
    form?: { background: string; top_bottom_padding: number; buy_bg: string; renew_bg: string };
  };
}

/** An order of the paid member card. The order's page shows the form of the whole order, not forms of its goods. */
export const vipCard: SaleEntry = { orders: { isNothingSent: () => true, shownForms: 'order' } };
