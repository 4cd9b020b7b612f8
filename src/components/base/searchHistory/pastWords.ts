import { ref } from 'vue';
import { getStorageSync, setStorageSync } from '@/core/storage';

const MOST = 20;

/** What somebody has searched for in a list, the latest first; the phone keeps it under `key`. */
export function usePastWords(key: string) {
  const words = ref<string[]>(getStorageSync(key) || []);
  function store(now: string[]) {
    words.value = now;
    setStorageSync(key, now);
  }
  return {
    words,
    keep: (word: string) => store([word, ...words.value.filter((other) => other !== word)].slice(0, MOST)),
    clear: () => store([]),
  };
}
