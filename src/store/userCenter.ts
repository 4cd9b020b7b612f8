import { defineStore } from 'pinia';
import { ask } from '@/core/request';
import { userCenterConfig, type CenterItem, type FixedCenter } from '@/resources/mall/pages/userCenter';
import { useUser } from './user';

/** What the mall's operator has put together for the user center: a list of blocks, or in the older form a record. */
export const useUserCenter = defineStore('userCenter', {
  state: () => ({ data: [] as CenterItem[] | FixedCenter, title: '' }),
  getters: {
    blocks: ({ data }) => (Array.isArray(data) ? data : undefined),
    fixed: ({ data }) => (Array.isArray(data) ? undefined : data),
    hasBlocks: ({ data }) => !Array.isArray(data) || data.length > 0,
  },
  actions: {
    async load({ quiet = false } = {}) {
      const user = useUser();
      const { id } = user.userInfo;
      const { user_center, user_center_title } =
        (await ask(userCenterConfig, undefined, { quiet })).config ?? {};
      // It has the counts of whoever asked.
      if (id !== user.userInfo.id) return;
      if (user_center) this.data = user_center;
      // Not before the answer: nothing is drawn that another center would push away.
      else if (!this.hasBlocks)
        this.data = (await import('@/resources/mall/pages/usualCenter')).usualCenter();
      if (user_center_title) this.title = user_center_title;
    },
  },
});
