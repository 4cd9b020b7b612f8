import { createApp, watch } from 'vue';
import type { OneTapChoice } from './oneTapChoice';
import OneTapSheet from './OneTapSheet.vue';
import { askStandIn } from './standIn';
import { listen } from '@/core/events';
import { pageKey, type Page } from '@/core/ownPage';
import { stack } from '@/core/pages';

/**
 * The one-tap login in a browser, which has no phone number: a local server stands in for the operator. With real
 * servers, the user logs in by password.
 */
export async function oneTap(page: Page | null) {
  /** The masked number, and the token to log in with. */
  const simulatedPhone = await askStandIn<{ number: string; token: string }>('operator');
  // The user may have left the page meanwhile.
  if (page !== stack.top) return undefined;
  // The sheet is drawn inside the page's element: the agreements open over it, and it is visible again afterwards.
  const pageElement = document.querySelector('section[data-route]:not(.covered)');
  if (!simulatedPhone || !page || !pageElement) return 'password';

  return new Promise<OneTapChoice>((resolve, reject) => {
    const root = pageElement.appendChild(document.createElement('div'));
    /** Called once the sheet has closed. By default the user has closed it without a choice. */
    let settle = () => resolve(undefined);
    function close() {
      stopWatching();
      stopListening();
      sheet.unmount();
      root.remove();
      settle();
    }
    const sheet = createApp(OneTapSheet, {
      ...simulatedPhone,
      onChoose: (choice: OneTapChoice) => (settle = () => resolve(choice)),
      onFail: (reason: Error) => (settle = () => reject(reason)),
      // Called when the sheet has slid out, also after a choice or a failure.
      onClosed: close,
    });
    // The page was closed, or is mounted anew: that changes its `version`.
    const stopWatching = watch(() => stack.pages.includes(page) && page.version, close);
    // The user may log in on another page above this one.
    const stopListening = listen('EVENT_USER_LOGIN', close);
    sheet.provide(pageKey, page).mount(root);
  });
}
