import { defineStore } from 'pinia';

const themes: Record<number, [name: string, key: string]> = {
  1: ['streamer-gold-gift', 'd'],
  2: ['romantic-powder-gift', 'c'],
  3: ['taste-red-gift', 'f'],
  4: ['elegant-purple-gift', 'e'],
  5: ['fresh-green-gift', 'g'],
  6: ['business-blue-gift', 'h'],
};

/** The wrapping and the claim of a mall gift. */
export const useGift = defineStore('gift', {
  state: () => ({
    theme: '',
    theme_color: null as unknown,
    address_id: '' as number | string,
    store_id: '' as number | string,
    form_data: {} as Record<string, unknown>,
    big_gift_pic: '',
    theme_id: '',
  }),
  actions: {
    setTheme(number: number) {
      [this.theme, this.theme_id] = themes[number] ?? themes[1]!;
    },
  },
});
