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
 * Only then `isOurs` is called: `take` gets the choice as soon as it returns true.
 *
 * - A page may call `useChoice` several times: `isOurs` tells, by the route or query, whether this call had opened the
 *   page on which the user chose.
 * - If `take` needs the page's data, `isOurs` returns false until they have loaded.
 */
export function useChoice<T>(
  isOurs: (openedPage: OpenedPage) => boolean,
  take: (chosen: T, openedPage: OpenedPage) => unknown,
) {
  const page = usePage();
  const lateResult = () => (page.lateResult && isOurs(page.lateResult) ? page.lateResult : undefined);
  // An action, as after a reload no caller is left to show why `take` has failed.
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
