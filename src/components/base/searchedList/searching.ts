import { reactive } from 'vue';
import { usePastWords } from '@/components/base/searchHistory/pastWords';
import { searchWords } from '@/resources/base/typed';

/**
 * A long list, and the search in it: that is the same page, opened with a `keyword`, even an empty one. Past words are kept
 * under `key`; `restart` has the list ask anew.
 */
export function useSearching(keyword: string | undefined, key: string, restart: () => unknown) {
  const search = reactive({
    isOpen: keyword !== undefined,
    /** The words came along: nobody waits for the keyboard. */
    isCalm: Boolean(keyword),
    typed: keyword ?? '',
    /** What the list shows; empty before anything has been searched for. */
    found: keyword ?? '',
    past: usePastWords(key),
    type: (word: string) => void (search.typed = word),
    run(word: string) {
      search.typed = search.found = searchWords(word);
      if (search.found) search.past.add(search.found);
      void restart();
    },
  });
  return search;
}
export type Searching = ReturnType<typeof useSearching>;
