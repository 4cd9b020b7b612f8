import { shopCall } from './call';
import { mall } from '../base/call';
import type { ShopLogin } from '../account/account';
import { DAY, MINUTE } from '../base/time';

// Adds a field to the mall's settings.
declare module '../mall/pages/config' {
  interface SaleSettings {
    /** The picture of the login page for merchants. */
    mch?: { app_image: { login?: string } };
  }
}

/** How long a login to an office lasts, and how long the QR code is valid that opens the office on a computer. */
export const OFFICE_LOGIN_TTL = 30 * DAY;
export const WEB_CODE_TTL = 5 * MINUTE;

/** Logs in to a shop's office. `username` is the owner's phone number; the shop has a password of its own. */
export const shopLogin = mall<{ username: string; password: string }, ShopLogin>('mch.login', {
  login: true,
  changes: false,
});

/** Opens the office on a computer that shows this token as a QR code. The answer is the server's message. */
export const confirmWebLogin = mall<{ token: string }, string>('mch.qr_code_login', {
  merchant: true,
  worded: true,
});

/** Changes the password, and ends all other logins to the shop's office. The answer is the server's message. */
export const changeShopPassword = shopCall<{ password: string }, string>('update_password', {
  worded: true,
});
