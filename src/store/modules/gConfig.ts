import { defineStore } from 'pinia';
import type { SystemInfo } from '@/phone';

/** The device, and switches of the page frame. */
export const useGConfig = defineStore('gConfig', {
  state: () => ({
    systemInfo: {} as Partial<SystemInfo>,
    /** Height of a top bar under the status bar, in px. */
    mBarHeight: 44,
    imageWidth: 0,
    iphone: false,
    iphoneHeight: 0,
    tabBarBoolean: [] as unknown[],
    reportAndError: { boolean: false, content: '' },
    promptBox: { show: false, text: '' },
  }),
  actions: {
    setSystemInfo(info: SystemInfo) {
      this.systemInfo = info;
    },
    reportAndErrorB(shown: boolean) {
      this.reportAndError.boolean = shown;
    },
  },
});
