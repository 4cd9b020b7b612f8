type Cleaner = typeof import('./clean');

/** The code that cleans rich text; undefined until it is loaded. Few first screens need it. */
export let cleaner: Cleaner | undefined;
export const fetchCleaner = async (): Promise<Cleaner> => (cleaner ??= await import('./clean'));
