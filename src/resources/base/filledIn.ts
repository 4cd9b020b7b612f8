/** Servers also send null or an empty list for a missing value. */
const hasValue = (value: unknown) =>
  Array.isArray(value) ? value.length > 0 : value !== null && value !== undefined;

/** Completes a record with the defaults for fields that the server has left out. */
export const withDefaults = <T extends object>(defaults: T, received: Partial<T>): T => ({
  ...defaults,
  ...Object.fromEntries(Object.entries(received).filter(([, value]) => hasValue(value))),
});
