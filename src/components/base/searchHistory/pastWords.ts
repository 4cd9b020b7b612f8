import { reactive } from 'vue';
import { getStorageSync, setStorageSync } from '@/core/storage';

const MAX_WORDS = 20;

/** The words that the user has searched for in one list, the latest first. */
export function usePastWords(storageKey: string) {
  const past = reactive({
    words: (getStorageSync(storageKey) || []) as string[],
    add: (word: string) => keep([word, ...past.words.filter((other) => other !== word)].slice(0, MAX_WORDS)),
    clear: () => keep([]),
  });
  function keep(words: string[]) {
    past.words = words;
    setStorageSync(storageKey, words);
  }
  return past;
}
