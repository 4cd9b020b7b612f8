import { onMounted, watch } from 'vue';
import { useAction } from './actions';
import { usePage, type Page } from './ownPage';
import { askPage } from './pages';
import type { Values } from './routes';

type Late = NonNullable<Page['lateResult']>;
export interface Asked {
  route: string;
  query: Values;
}

/**
 * Lets the user choose something on another page, and passes the choice to `take`. This also works if the app was
 * reloaded meanwhile: the page then finds the choice when it is mounted, and `isOurs` tells whether this call
 * of `useChoice` had asked for it. Answers a function that opens the page.
 */
export function useChoice<T>(isOurs: (asked: Asked) => boolean, take: (chosen: T, asked: Asked) => unknown) {
  const page = usePage();
  const late = () => (page.lateResult && isOurs(page.lateResult) ? page.lateResult : undefined);
  const takeLate = useAction((found: Late) => {
    page.lateResult = undefined;
    return take(found.value as T, found);
  });
  // By then the fields have restored their drafts.
  onMounted(() => watch(late, (found) => found && takeLate.run(found), { immediate: true }));
  return async (...[route, query = {}, luggage]: Parameters<typeof askPage>) => {
    const chosen = await askPage<T>(route, query, luggage);
    if (chosen !== undefined) await take(chosen, { route, query });
  };
}
