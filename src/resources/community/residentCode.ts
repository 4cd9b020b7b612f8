import { own } from '../base/call';
import { MINUTE } from '../base/time';

/** A short code that stands for the resident for a while. */
export const temporaryCode = own<void, string>('/code/getCode');

/** Whether residents may use their codes at the moment: "1" for yes. */
export const codeSwitch = own<void, { controlCode: string }[]>('/control/data', { sends: 'form' });

/** How long a QR code is good. */
export const QR_LIVES = 5 * MINUTE;

/** The path of a picture: the caller's QR code for a smart bin. */
export const qrCode = own<void, string>('/code/jpg', { method: 'GET', bare: true });
