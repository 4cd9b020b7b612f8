type Cleaner = typeof import('./clean');

/** The code that cleans rich text; undefined until a text needs it, as few first screens do. */
export let cleaner: Cleaner | undefined;
/** Loads the cleaner at its first use. */
export const fetchCleaner = async (): Promise<Cleaner> => (cleaner ??= await import('./clean'));
