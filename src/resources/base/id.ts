/**
 * Reads an id from a text, such as a page's address. An id with too many digits for a number stays a text, although the
 * type says otherwise: ids are only compared and sent. Without an id the answer is NaN, or 0 for an empty text.
 */
export function idFrom(id?: number | string) {
  const number = Number(id);
  return (Number.isInteger(number) && !Number.isSafeInteger(number) ? id : number) as number;
}
