/** The search term in a typed text: dictation adds a full stop, which is removed. */
export const searchWords = (text: string) => text.trim().replace(/。+$/, '');
