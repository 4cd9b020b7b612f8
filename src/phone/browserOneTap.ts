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
  const phone = await askStandIn<{ number: string; token: string }>('operator');
  // The user may have left the page meanwhile.
  if (page !== stack.top) return undefined;
  // Inside the page: the agreements open over the sheet, which is visible again afterwards.
  const place = document.querySelector('section[data-route]:not(.covered)');
  if (!phone || !page || !place) return 'password';

  return new Promise<OneTapChoice>((resolve, reject) => {
    const root = place.appendChild(document.createElement('div'));
    let answer = () => resolve(undefined);
    function close() {
      stopWatching();
      stopListening();
      sheet.unmount();
      root.remove();
      answer();
    }
    const sheet = createApp(OneTapSheet, {
      ...phone,
      onChoose: (choice: OneTapChoice) => (answer = () => resolve(choice)),
      onFail: (reason: Error) => (answer = () => reject(reason)),
      onClosed: close,
    });
    const stopWatching = watch(() => stack.pages.includes(page) && page.version, close);
    // The user may log in on another page above this one.
    const stopListening = listen('EVENT_USER_LOGIN', close);
    sheet.provide(pageKey, page).mount(root);
  });
}
