import { own } from '../base/call';
import { MINUTE } from '../base/time';

// Codes that identify a resident: a QR code that smart bins scan, and a short code to read out or copy ("临时码").

/** The short code; it is valid for a few minutes. */
export const temporaryCode = own<void, string>('/code/getCode');

/** Whether residents may use their codes at the moment: "1" for yes. Only the first record counts. */
export const codeSwitch = own<void, { controlCode: string }[]>('/control/data', { sends: 'form' });

/** How long the QR code is valid. */
export const QR_CODE_TTL = 5 * MINUTE;

/** The path of the QR code's picture. */
export const qrCode = own<void, string>('/code/jpg', { method: 'GET', bare: true });
