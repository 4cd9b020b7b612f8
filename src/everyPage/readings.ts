/** Replaces Arabic, Persian and full-width digits by 0 to 9: the last four bits of their codes are their values. */
export const toAsciiDigits = (text: string) =>
  text.replace(/[٠-٩۰-۹０-９]/g, (digit) => String(digit.charCodeAt(0) & 15));

/** The digits of a mobile number, which begins with 1, without China's country code: "86" or "0086". */
const mobileDigits = (text: string) =>
  toAsciiDigits(text)
    .replace(/\D/g, '')
    .replace(/^(00)?86(?=1)/, '');

export const MOBILE_DIGITS = 11;

/** The digits of a mobile number that is typed or pasted: "+86 138 0000 0001" */
export const cleanMobile = (text: string) => mobileDigits(text).slice(0, MOBILE_DIGITS);

/**
 * Cleans a number that is typed or pasted into a field for mobile numbers or landlines, which keep their hyphen. Cuts
 * nothing off "13800000001-1234", as without the extension it would be another number. The form refuses such a number
 * (`phoneReg`).
 */
export function cleanPhone(text: string) {
  const mobile = mobileDigits(text);
  return /^1\d{10}$/.test(mobile) ? mobile : toAsciiDigits(text).replace(/[‐-―－]/g, '-');
}

/**
 * Cleans an amount that is typed or pasted: "¥1,200" becomes 1200. Some keypads have no point, so "1,5" becomes 1.5.
 * Other texts stay as they are, and the form refuses them: without some characters they would be another amount.
 */
export function cleanAmount(text: string) {
  const amount = toAsciiDigits(text.normalize('NFKC')).replace(/[¥\s]/g, '');
  if (/^[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(amount)) return amount.replaceAll(',', '');
  return amount.replace(/^(\d+),(\d{1,2})$/, '$1.$2');
}
