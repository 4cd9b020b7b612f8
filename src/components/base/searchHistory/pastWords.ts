import { reactive } from 'vue';
import { getStorageSync, setStorageSync } from '@/core/storage';

const MOST = 20;

/** What has been searched for in one place, the latest first. */
export function usePastWords(storageKey: string) {
  const past = reactive({
    words: (getStorageSync(storageKey) || []) as string[],
    add: (word: string) => keep([word, ...past.words.filter((other) => other !== word)].slice(0, MOST)),
    clear: () => keep([]),
  });
  function keep(words: string[]) {
    past.words = words;
    setStorageSync(storageKey, words);
  }
  return past;
}
