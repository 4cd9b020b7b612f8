/** A record or list that travels as its JSON text. What can't be read counts as absent. */
export function readValue<T extends object>(text?: string): T | undefined {
  try {
    const value: unknown = JSON.parse(text ?? '');
    return typeof value === 'object' && value ? (value as T) : undefined;
  } catch {
    return undefined;
  }
}

/** Makes texts under these keys numbers, wherever in a record they stand: some servers send codes as texts. */
export const numbersIn = (...keys: string[]) => {
  const read = (value: unknown, key = ''): unknown => {
    if (Array.isArray(value)) return value.map((one) => read(one));
    if (value && typeof value === 'object')
      return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, read(one, key)]));
    return typeof value === 'string' && /^\d+$/.test(value) && keys.includes(key) ? Number(value) : value;
  };
  return <Told>(told: Told) => read(told) as Told;
};
