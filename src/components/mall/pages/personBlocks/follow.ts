import { openPage } from '@/core/pages';
import { getStorageSync } from '@/core/storage';
import { followButton } from '@/links/jump';
import type { MenuEntry } from '@/resources/mall/pages/userCenter';

/** Follows an entry; merchants log in to the office of their shop first. */
export const followEntry = ({ name, link_url: url, ...link }: MenuEntry) =>
  name === '入驻商' && !Object(getStorageSync('MCH2019')).token
    ? openPage('plugins/mch/mch/login/login')
    : followButton({ ...link, url });
