import { defineStore } from 'pinia';
import { ask } from '@/core/request';
import { userCenterConfig } from '@/resources/mall/config';

/** The blocks that the mall's operator chose for the user center. */
export const useUserCenter = defineStore('userCenter', {
  state: () => ({ data: [] as unknown[], title: '' }),
  actions: {
    async load() {
      const { user_center, user_center_title } = (await ask(userCenterConfig)).config ?? {};
      if (user_center) this.data = user_center;
      if (user_center_title) this.title = user_center_title;
    },
  },
});
