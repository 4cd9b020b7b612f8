import { App } from '@capacitor/app';
import { openPage } from '@/core/pages';
import { HOME, parseRoute, toAddress, type Values } from '@/core/routes';
import { screenExists } from '@/core/screens';
import { appUrl } from '@/core/settings';

const addressOf = ({ origin, pathname }: URL) => origin + pathname;

/** The page that a link to the app opens; none for links to anything else. */
export function linkedPage(link: string) {
  const url = new URL(link);
  if (addressOf(url) !== addressOf(new URL(`${appUrl}/`))) return undefined;
  return url.hash && (parseRoute(url.hash).route ? toAddress(url.hash).slice(1) : `/${HOME}`);
}

/** The page that an address leads to in the end. */
export type Meant = (address: string) => Promise<[address: string, values: Values] | undefined>;

/** Shared links and scanned codes open the app where it is installed; the phone also tells of the one that has started it. */
export const heedLinks = (meant: Meant) =>
  App.addListener('appUrlOpen', async ({ url }) => {
    const address = linkedPage(url);
    const [page, values] = (address && (await meant(address))) || [];
    // What leads nowhere leaves the person where they are.
    if (page && (parseRoute(page).route === HOME || (await screenExists(page)))) await openPage(page, values);
  });
