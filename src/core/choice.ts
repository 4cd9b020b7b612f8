import { onMounted, watch } from 'vue';
import { useAction } from './actions';
import { usePage, type Page } from './ownPage';
import { askPage } from './pages';
import type { Values } from './routes';

type Late = NonNullable<Page['late']>;
export interface Asked {
  route: string;
  query: Values;
}

/**
 * Asks with a page, and takes what that one brings back, also where the app was loaded anew meanwhile and nobody waits for it
 * any more: `isOurs` tells it from what else this page asks for, as soon as it can be taken.
 */
export function useChoice<T>(isOurs: (asked: Asked) => boolean, take: (chosen: T, asked: Asked) => unknown) {
  const page = usePage();
  const late = () => (page.late && isOurs(page.late) ? page.late : undefined);
  const takeLate = useAction((found: Late) => {
    page.late = undefined;
    return take(found.value as T, found);
  });
  // Fields have got back by then what stood in them before.
  onMounted(() => watch(late, (found) => found && takeLate.run(found), { immediate: true }));
  return async (...[route, query = {}, luggage]: Parameters<typeof askPage>) => {
    const chosen = await askPage<T>(route, query, luggage);
    if (chosen !== undefined) await take(chosen, { route, query });
  };
}
