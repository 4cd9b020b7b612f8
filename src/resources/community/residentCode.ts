import { own } from '../base/call';
import { MINUTE } from '../base/time';

/** A short code that identifies the resident for a few minutes. */
export const temporaryCode = own<void, string>('/code/getCode');

/** Whether residents may use their codes at the moment: "1" for yes. */
export const codeSwitch = own<void, { controlCode: string }[]>('/control/data', { sends: 'form' });

/** How long a QR code is valid. */
export const QR_LIVES = 5 * MINUTE;

/** The path of a picture: the QR code that identifies the user at a smart bin. */
export const qrCode = own<void, string>('/code/jpg', { method: 'GET', bare: true });
