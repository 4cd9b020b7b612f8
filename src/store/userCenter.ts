import { defineStore } from 'pinia';
import { ask } from '@/core/request';
import { userCenterConfig, type CenterItem, type FixedCenter } from '@/resources/mall/pages/userCenter';
import { useUser } from './user';

/** The user center that the mall's operator has configured: a list of blocks, or in an older format a record. */
export const useUserCenter = defineStore('userCenter', {
  state: () => ({ data: [] as CenterItem[] | FixedCenter, title: '' }),
  getters: {
    blocks: ({ data }) => (Array.isArray(data) ? data : undefined),
    fixed: ({ data }) => (Array.isArray(data) ? undefined : data),
    /** Whether there is anything to show, in either format. */
    hasBlocks: ({ data }) => !Array.isArray(data) || data.length > 0,
  },
  actions: {
    async load({ quiet = false } = {}) {
      const user = useUser();
      const { id } = user.userInfo;
      const { user_center, user_center_title } =
        (await ask(userCenterConfig, undefined, { quiet })).config ?? {};
      // The answer has the counts of the user who has asked: ignored if another one is logged in by now.
      if (id !== user.userInfo.id) return;
      if (user_center) this.data = user_center;
      // Only after the answer: a default center that is replaced a moment later would flicker.
      else if (!this.hasBlocks)
        this.data = (await import('@/resources/mall/pages/usualCenter')).usualCenter();
      if (user_center_title) this.title = user_center_title;
    },
  },
});
