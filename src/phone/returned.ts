import { App } from '@capacitor/app';

/** Settles when the person comes back to the app from another one. */
export const returned = () =>
  new Promise<void>((resolve) => {
    const listener = App.addListener('resume', () => {
      resolve();
      void listener.then((one) => one.remove());
    });
  });
