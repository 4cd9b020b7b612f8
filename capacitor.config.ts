import { readFileSync } from 'node:fs';

/** Pages that come from the desk have no other one to show where it can't be reached. */
const isFromDesk = process.argv.some((word) => word.startsWith('--url'));

const gradle = readFileSync('android/app/build.gradle', 'utf8');

/** What the phone apps are built with; their toolkit reads it. Their name and id stand elsewhere: README says where. */
export default {
  // By this one it starts the app on an Android phone.
  appId: /applicationId\W+([\w.]+)/.exec(gradle)![1],
  webDir: 'dist',
  // Older Android phones show this page, which says what to update. Huawei counts its WebView by numbers of its own.
  server: { errorPath: isFromDesk ? undefined : 'too-old.html' },
  android: { minWebViewVersion: 111, minHuaweiWebViewVersion: 15 },
  plugins: {
    // The app closes it by itself; where it can't, it goes after so many milliseconds.
    SplashScreen: { launchShowDuration: 6000 },
    // Pages are pale at any hour, and lie below the signs of the phone from the start.
    SystemBars: { style: 'LIGHT', initialViewportFitValueHint: 'cover' },
  },
};
