import { defineStore } from 'pinia';

/** The smart bin's last message; `components/recycling/binVisit.ts` communicates with the bin. */
export const useWebsocket = defineStore('websocket', {
  state: () => ({ message: '', btnIndex: -1, websocketMsgFail: false }),
  actions: {
    reset() {
      this.message = '';
      this.btnIndex = 0;
    },
  },
});
