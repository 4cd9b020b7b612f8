import { defineStore } from 'pinia';
import type { SystemInfo } from '@/phone';

/** Height of a top bar, in layout units. */
const BAR = 88;

/** Data of the device, and messages that the page frame shows. */
export const useGConfig = defineStore('gConfig', {
  state: () => ({
    /** The way in which the app was opened (scene code); 1001 is the icon on the home screen. */
    appScene: 1001,
    systemInfo: {} as Partial<SystemInfo>,
    /** Height of a top bar under the status bar, in px. */
    mBarHeight: 0,
    /** An error that the user can't fix, in a dialog that shows while `boolean` is true. */
    reportAndError: { boolean: false, content: '' },
    /** A short message over the page. */
    promptBox: { show: false, text: '' },
  }),
  actions: {
    setSystemInfo(info: SystemInfo) {
      this.systemInfo = info;
      this.mBarHeight = (BAR * info.windowWidth) / 750;
    },
  },
});
