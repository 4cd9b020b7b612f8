import { shopCall } from './call';
import { mall } from '../base/call';
import type { ShopLogin } from '../account/account';
import { DAY, MINUTE } from '../base/time';

declare module '../mall/pages/config' {
  interface SaleSettings {
    /** What merchants see before they are in their office. */
    mch?: { app_image: { login?: string } };
  }
}

/** How long an office stays open, and the code by which a computer gets into one. */
export const OFFICE_LIVES = 30 * DAY;
export const WEB_CODE_LIVES = 5 * MINUTE;

/** The account is the owner's phone number; the password is the shop's own. */
export const shopLogin = mall<{ username: string; password: string }, ShopLogin>('mch.login', {
  login: true,
  changes: false,
});

/** Lets a computer, whose page shows this token as a code, into the office. It answers in a sentence. */
export const confirmWebLogin = mall<{ token: string }, string>('mch.qr_code_login', {
  merchant: true,
  worded: true,
});

/** Ends all other logins of the shop's office, and answers in a sentence. */
export const changeShopPassword = shopCall<{ password: string }, string>('update_password', {
  worded: true,
});
