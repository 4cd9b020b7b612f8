import { defineStore } from 'pinia';
import { mallApi } from '@/core/mallApi';
import { request, type Answer } from '@/core/request';

interface UserCenterConfig {
  config?: { user_center?: unknown[]; user_center_title?: string };
}

/** The blocks that the mall's operator chose for the user center. */
export const useUserCenter = defineStore('userCenter', {
  state: () => ({ data: [] as unknown[], title: '' }),
  actions: {
    async load() {
      const { code, data } = await request<Answer<UserCenterConfig>>({ url: mallApi.user.config }, 2);
      if (code !== 0) return;
      const { user_center, user_center_title } = data.config ?? {};
      if (user_center) this.data = user_center;
      if (user_center_title) this.title = user_center_title;
    },
  },
});
