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
    /** The search field doesn't take the focus, as the page was opened with words to search for. */
    isCalm: Boolean(keyword),
    /** The text in the search field. */
    typed: keyword ?? '',
    /** The words that the list is filtered by; empty before the first search. */
    found: keyword ?? '',
    /** The words of earlier searches. */
    past: usePastWords(storageKey),
    /** Called when the user types in the search field. */
    type: (word: string) => void (search.typed = word),
    /** Searches the list; without words it shows the earlier ones. */
    run(word: string) {
      search.typed = search.found = searchWords(word);
      if (search.found) search.past.add(search.found);
      void restart();
    },
  });
  return search;
}
export type Searching = ReturnType<typeof useSearching>;
