import { defineStore } from 'pinia';

/**
 * The space that a phone's home indicator needs at the bottom (`emptyHeight`), and the height of the tab bar, in layout
 * units. `XBoolean`: the phone has a home indicator, as iPhones have since the X.
 */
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

/** Whether this phone has a home indicator, so that bars at the bottom have to be higher. */
export const checkIphone = () => useIphone().XBoolean;
