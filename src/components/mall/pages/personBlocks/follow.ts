import { followButton } from '@/links/jump';
import type { MenuEntry } from '@/resources/mall/pages/userCenter';

/** Follows an entry to the page that it names. */
export const followEntry = ({ name: _, link_url: url, ...link }: MenuEntry) => followButton({ ...link, url });
