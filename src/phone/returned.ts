import { App } from '@capacitor/app';
import { withTimeout } from './patience';

/** Settles when the user comes back to the app from another one. */
export const appReturn = () =>
  new Promise<void>((resolve) => {
    const listener = App.addListener('resume', () => {
      resolve();
      void listener.then((handle) => handle.remove());
    });
  });

/** After this time, no answer is expected from another app from which the user has come back. */
const ANSWER_TIMEOUT_MS = 5000;

/**
 * Waits for the user's answer in another app. Some apps never pass the answer on: then this rejects with `NO_ANSWER`
 * some seconds after the user has come back. The promise `answer` may still settle later.
 */
export const answerFromOtherApp = <T>(answer: Promise<T>) =>
  Promise.race([answer, appReturn().then(() => withTimeout(answer, ANSWER_TIMEOUT_MS))]);
