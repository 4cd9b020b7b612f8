import { defineStore } from 'pinia';

const notched = ['X', 'XR', 'XS', '11', '12', '13', '14', '15'];

/** Bottom insets of phones with a home indicator, in layout units. */
export const useIphone = defineStore('iphone', {
  state: () => ({ emptyHeight: 0, botNavHei: 110, XBoolean: false }),
  getters: {
    getBoolEmpty: (state) => ({ emptyHeight: state.emptyHeight, XBoolean: state.XBoolean }),
    getBotHeight: (state) => state.emptyHeight + state.botNavHei,
  },
  actions: {
    setIphone({ model }: { model: string }) {
      if (!model.includes('iPhone') || !notched.some((name) => model.includes(name))) return;
      this.XBoolean = true;
      this.emptyHeight = 50;
    },
  },
});
