/** An id that an address or another text brings, as records have it: one with too many digits for a number stays a text. */
export function idFrom(said?: number | string) {
  const number = Number(said);
  return (Number.isInteger(number) && !Number.isSafeInteger(number) ? said : number) as number;
}
