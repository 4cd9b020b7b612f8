/** Digits as other keyboards write them: Arabic and Persian ones, and the wide ones of East Asia. */
export const plainDigits = (text: string) =>
  text.replace(/[٠-٩۰-۹０-９]/g, (digit) => String(digit.charCodeAt(0) & 15));

const mobileIn = (text: string) =>
  plainDigits(text)
    .replace(/\D/g, '')
    .replace(/^(00)?86(?=1)/, '');

export const MOBILE_DIGITS = 11;

/** The digits of a mobile number that is typed or pasted: "+86 138 0000 0001" */
export const mobileTyped = (text: string) => mobileIn(text).slice(0, MOBILE_DIGITS);

/**
 * The same where a landline may stand, too, which keeps its hyphen. What is more than a mobile number stays, and is refused:
 * without its extension it would be another one.
 */
export function phoneTyped(text: string) {
  const mobile = mobileIn(text);
  return /^1\d{10}$/.test(mobile) ? mobile : plainDigits(text).replace(/[‐-―－]/g, '-');
}

/**
 * An amount as its rules read it: "¥1,200" is 1200. Some keypads have no point, so that "1,5" is 1.5. What is neither stays
 * as it is, and is refused: without some of its characters it would be another amount.
 */
export function amountTyped(text: string) {
  const amount = plainDigits(text.normalize('NFKC')).replace(/[¥\s]/g, '');
  if (/^[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(amount)) return amount.replaceAll(',', '');
  return amount.replace(/^(\d+),(\d{1,2})$/, '$1.$2');
}
