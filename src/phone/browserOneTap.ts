import { createApp, watch } from 'vue';
import type { OneTapChoice } from './oneTapChoice';
import OneTapSheet from './OneTapSheet.vue';
import { askStandIn } from './standIn';
import { listen } from '@/core/events';
import { pageKey, type Page } from '@/core/ownPage';
import { stack } from '@/core/pages';

/**
 * A browser has no number of its own. Among the local servers one stands for the operator; without it the
 * password is the way in.
 */
export async function oneTap(page: Page | null) {
  const phone = await askStandIn<{ number: string; token: string }>('operator');
  // Whoever has gone on meanwhile does something else.
  if (page !== stack.top) return undefined;
  // In the page, so that the agreements open over it and it is there again after them.
  const place = document.querySelector('section[data-route]:not(.covered)');
  if (!phone || !page || !place) return 'password';

  return new Promise<OneTapChoice>((resolve, reject) => {
    const root = place.appendChild(document.createElement('div'));
    let answer = () => resolve(undefined);
    function close() {
      forget();
      stop();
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
    const forget = watch(() => stack.pages.includes(page) && page.version, close);
    // On a page over this one, somebody may have logged in.
    const stop = listen('EVENT_USER_LOGIN', close);
    sheet.provide(pageKey, page).mount(root);
  });
}
