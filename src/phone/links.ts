import { App } from '@capacitor/app';
import { openPage } from '@/core/pages';
import { HOME, parseRoute, toAddress, type Values } from '@/core/routes';
import { screenExists } from '@/core/screens';
import { appUrl } from '@/core/settings';

const addressOf = ({ origin, pathname }: URL) => origin + pathname;

/** The page that a link to the app opens; empty if the link names none, undefined for links to other sites. */
export function linkedPage(link: string) {
  const url = new URL(link);
  if (addressOf(url) !== addressOf(new URL(`${appUrl}/`))) return undefined;
  if (!url.hash) return '';
  // "#/" alone stands for the start page. All other pages are returned without the "#".
  return parseRoute(url.hash).route ? toAddress(url.hash).slice(1) : `/${HOME}`;
}

/** Resolves an address, such as that of a shared link, to the page that it finally opens. */
export type ResolveLink = (address: string) => Promise<[address: string, values: Values] | undefined>;

/** Opens the page of a link that was tapped outside the app, also of the link that has started the app. */
export const handleLinks = (resolveLink: ResolveLink) =>
  App.addListener('appUrlOpen', async ({ url }) => {
    const address = linkedPage(url);
    const [page, values] = (address && (await resolveLink(address))) || [];
    // Ignores links to pages that don't exist. The start page always exists: checking it would only load code.
    if (page && (parseRoute(page).route === HOME || (await screenExists(page)))) await openPage(page, values);
  });
