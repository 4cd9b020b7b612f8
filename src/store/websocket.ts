import { defineStore } from 'pinia';

/** The smart bin's last report; `components/recycling/binVisit.ts` talks to the bin. */
export const useWebsocket = defineStore('websocket', {
  state: () => ({ message: '', btnIndex: -1, websocketMsgFail: false }),
  actions: {
    reset() {
      this.message = '';
      this.btnIndex = 0;
    },
  },
});
