/** Reads an id from a text, such as a page's address. An id with too many digits for a number stays a text. */
export function idFrom(said?: number | string) {
  const number = Number(said);
  return (Number.isInteger(number) && !Number.isSafeInteger(number) ? said : number) as number;
}
