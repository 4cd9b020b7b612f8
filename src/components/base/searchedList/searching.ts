import { reactive } from 'vue';
import { usePastWords } from '@/components/base/searchHistory/pastWords';
import { searchWords } from '@/resources/base/typed';

/**
 * The state of a page with a searchable list. To search, the same page is opened again with a `keyword`, which may be
 * empty. Earlier words are stored under `key`; `restart` reloads the list.
 */
export function useSearching(keyword: string | undefined, key: string, restart: () => unknown) {
  const search = reactive({
    isOpen: keyword !== undefined,
    /** The page was opened with words to search for: the field doesn't take the focus. */
    isCalm: Boolean(keyword),
    typed: keyword ?? '',
    /** The words that the list is filtered by; empty before the first search. */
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
