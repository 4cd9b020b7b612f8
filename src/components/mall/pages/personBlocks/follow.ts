import { followButton } from '@/links/jump';
import type { MenuEntry } from '@/resources/mall/pages/userCenter';

/** Opens the page behind an entry of the user center. Links have no name, and their address is in `url`. */
export const openEntry = ({ name: _, link_url: url, ...link }: MenuEntry) => followButton({ ...link, url });
