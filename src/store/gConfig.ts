import { defineStore } from 'pinia';
import type { SystemInfo } from '@/phone';

/** Height of a top bar, in layout units. */
const BAR = 88;

/** The device, and switches of the page frame. */
export const useGConfig = defineStore('gConfig', {
  state: () => ({
    /** How the app was opened; 1001 is the home screen's icon. */
    appScene: 1001,
    systemInfo: {} as Partial<SystemInfo>,
    /** Height of a top bar under the status bar, in px. */
    mBarHeight: 0,
    reportAndError: { boolean: false, content: '' },
    promptBox: { show: false, text: '' },
  }),
  actions: {
    setSystemInfo(info: SystemInfo) {
      this.systemInfo = info;
      this.mBarHeight = (BAR * info.windowWidth) / 750;
    },
  },
});
