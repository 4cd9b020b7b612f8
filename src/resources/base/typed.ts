/** What is searched for: a word that was dictated ends like a sentence. */
export const searchWords = (text: string) => text.trim().replace(/。+$/, '');
