import { defineStore } from 'pinia';

/** The smart bin's last message; `components/recycling/binVisit.ts` communicates with the bin. */
export const useWebsocket = defineStore('websocket', {
  state: () => ({
    message: '',
    /** The kind of waste that the bin has recognised (`binKind`); until then -1 or 0, which both mean recyclables. */
    btnIndex: -1,
    /** The bin's last answer was a refusal. No screen reads this: the user sees a message. */
    websocketMsgFail: false,
  }),
  actions: {
    reset() {
      this.message = '';
      this.btnIndex = 0;
    },
  },
});
