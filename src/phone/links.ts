import { App } from '@capacitor/app';
import { Capacitor } from '@capacitor/core';
import { openPage } from '@/core/pages';
import { appUrl } from '@/core/settings';

const addressOf = ({ origin, pathname }: URL) => origin + pathname;

/** The page that a link to the app opens; none for links to anything else. */
export function linkedPage(link: string) {
  const url = new URL(link);
  return addressOf(url) === addressOf(new URL(`${appUrl}/`)) ? url.hash.slice(1) : undefined;
}

const open = (link?: string) => {
  const page = link && linkedPage(link);
  // What leads nowhere leaves the person where they are.
  if (page) openPage(page).catch(() => {});
};

/** A reload isn't a second tap on the link. */
const isReload = () =>
  (performance.getEntriesByType('navigation')[0] as PerformanceNavigationTiming | undefined)?.type ===
  'reload';

/** Shared links and scanned codes open the app where it is installed. */
export async function heedLinks() {
  await App.addListener('appUrlOpen', ({ url }) => open(url));
  // Only iOS tells in the same way of the link that has started the app.
  if (Capacitor.getPlatform() === 'android' && !isReload()) open((await App.getLaunchUrl())?.url);
}
