type Cleaner = typeof import('./clean');

/** What makes rich text fit to be shown. Few first screens have any: it comes by itself, and is there from then on. */
export let cleaner: Cleaner | undefined;
export const fetchCleaner = async (): Promise<Cleaner> => (cleaner ??= await import('./clean'));
