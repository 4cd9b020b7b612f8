/** Parses a record or list that is sent as JSON text; undefined if it can't be read. */
export function readValue<T extends object>(text?: string): T | undefined {
  try {
    const value: unknown = JSON.parse(text ?? '');
    return typeof value === 'object' && value ? (value as T) : undefined;
  } catch {
    return undefined;
  }
}
