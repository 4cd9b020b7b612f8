import { App } from '@capacitor/app';
import { inTime } from './patience';

/** Settles when the person comes back to the app from another one. */
export const returned = () =>
  new Promise<void>((resolve) => {
    const listener = App.addListener('resume', () => {
      resolve();
      void listener.then((one) => one.remove());
    });
  });

/** In milliseconds: what a person has answered in another app follows them that soon. */
const FOLLOWS = 5000;

/**
 * What a person answers in another app. Some never hand it on: it rejects with `NO_ANSWER` some seconds after the person
 * is back, and what was given may still settle later.
 */
export const answeredThere = <T>(answer: Promise<T>) =>
  Promise.race([answer, returned().then(() => inTime(answer, FOLLOWS))]);
