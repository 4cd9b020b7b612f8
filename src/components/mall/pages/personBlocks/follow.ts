import { followButton } from '@/links/jump';
import type { MenuEntry } from '@/resources/mall/pages/userCenter';

/** Opens the page behind an entry of the user center. Links have their address in `url`, and not in `link_url`. */
export const openEntry = ({ link_url: url, ...link }: MenuEntry) => followButton({ ...link, url });
