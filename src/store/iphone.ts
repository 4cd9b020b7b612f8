import { defineStore } from 'pinia';

/** What a phone with a home indicator keeps free at the bottom, in layout units. */
export const useIphone = defineStore('iphone', {
  state: () => ({ emptyHeight: 0, botNavHei: 110, XBoolean: false }),
  getters: {
    getBoolEmpty: (state) => ({ emptyHeight: state.emptyHeight, XBoolean: state.XBoolean }),
    getBotHeight: (state) => state.emptyHeight + state.botNavHei,
  },
  actions: {
    setIphone({ bottomInset, windowWidth }: { bottomInset: number; windowWidth: number }) {
      this.XBoolean = bottomInset > 0;
      this.emptyHeight = Math.round((bottomInset * 750) / windowWidth);
    },
  },
});

/** Whether bars at the bottom have to stand higher on this phone. */
export const checkIphone = () => useIphone().XBoolean;
