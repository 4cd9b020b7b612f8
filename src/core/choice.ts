import { onMounted, watch } from 'vue';
import { useAction } from './actions';
import { usePage, type Page } from './ownPage';
import { askPage } from './pages';
import type { Values } from './routes';

type LateResult = NonNullable<Page['lateResult']>;
/** The page that was opened for the choice. */
export interface OpenedPage {
  route: string;
  query: Values;
}

/**
 * Lets the user choose something on another page, and passes the choice to `take`. Returns a function that opens that
 * page, with the arguments of `openPage`.
 *
 * This also works if the app is reloaded meanwhile: the choice is then in the `lateResult` of the page that needs it.
 * Only then `isOurs` is called. It gets the page on which the user chose, and returns whether `take` can have the
 * choice now:
 *
 * - A page may call `useChoice` several times: only the call that had opened the other page gets its choice.
 * - If `isOurs` returns false until the page's data have loaded, the choice waits for them.
 */
export function useChoice<T>(
  isOurs: (openedPage: OpenedPage) => boolean,
  take: (chosen: T, openedPage: OpenedPage) => unknown,
) {
  const page = usePage();
  const lateResult = () => (page.lateResult && isOurs(page.lateResult) ? page.lateResult : undefined);
  const takeLate = useAction((result: LateResult) => {
    page.lateResult = undefined;
    return take(result.value as T, result);
  });
  // Not before the fields have restored their drafts, which would overwrite the choice.
  onMounted(() => watch(lateResult, (result) => result && takeLate.run(result), { immediate: true }));
  // Without a reload, the choice comes here.
  // `handover`: a whole record, or personal data, for the page that opens.
  return async (...[route, query = {}, handover]: Parameters<typeof askPage>) => {
    const chosen = await askPage<T>(route, query, handover);
    if (chosen !== undefined) await take(chosen, { route, query });
  };
}
