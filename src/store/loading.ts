import { defineStore } from 'pinia';

export interface LoadingOptions {
  type?: string;
  text?: string;
  title?: string;
  color?: string;
  backgroundImage?: string;
}

/**
 * The loading overlay that a page's frame draws while the page is loading: `<app-loading>` explains `type`. `title` is
 * another name for `text`.
 */
export const useLoading = defineStore('loading', {
  state: () => ({ type: '', text: '', color: '', backgroundImage: '', isShow: false }),
  actions: {
    show({ title = '', text = title, type = '', color = '', backgroundImage = '' }: LoadingOptions = {}) {
      this.$patch({ type, text, color, backgroundImage, isShow: true });
    },
    hide() {
      this.isShow = false;
    },
  },
});
