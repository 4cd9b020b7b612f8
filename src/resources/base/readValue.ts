/** A record or list that travels as its JSON text. What can't be read counts as absent. */
export function readValue<T extends object>(text?: string): T | undefined {
  try {
    const value: unknown = JSON.parse(text ?? '');
    return typeof value === 'object' && value ? (value as T) : undefined;
  } catch {
    return undefined;
  }
}
