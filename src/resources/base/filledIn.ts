const isTold = (value: unknown) =>
  Array.isArray(value) ? value.length > 0 : value !== null && value !== undefined;

/** A record as it is told; what a server leaves out is as in `otherwise`. */
export const filledIn = <T extends object>(otherwise: T, told: Partial<T>): T => ({
  ...otherwise,
  ...Object.fromEntries(Object.entries(told).filter(([, value]) => isTold(value))),
});
