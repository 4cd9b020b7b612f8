import { reactive } from 'vue';
import { usePastWords } from '@/components/base/searchHistory/pastWords';
import { searchWords } from '@/resources/base/typed';

/**
 * The search in a long list. It has a page of its own: the list's screen, opened again with a `keyword`, which may be
 * empty. The user's earlier words are stored under `storageKey`. `restart` reloads the list.
 */
export function useSearching(keyword: string | undefined, storageKey: string, restart: () => unknown) {
  const search = reactive({
    /** This page is the search, not the whole list. */
    isOpen: keyword !== undefined,
    /** The page was opened with words to search for, so the search field doesn't take the focus. */
    isCalm: Boolean(keyword),
    /** The text in the search field. */
    typed: keyword ?? '',
    /** The words that the list is filtered by; empty before the first search. */
    found: keyword ?? '',
    /** The words of earlier searches. */
    past: usePastWords(storageKey),
    /** Called when the user types in the search field. */
    type: (word: string) => void (search.typed = word),
    /** Searches the list for `word`. If it is empty, the page shows the words of earlier searches again. */
    run(word: string) {
      search.typed = search.found = searchWords(word);
      if (search.found) search.past.add(search.found);
      void restart();
    },
  });
  return search;
}
export type Searching = ReturnType<typeof useSearching>;
