import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { ownServer } from './answer';
import { escapeHtml } from './markup';
import { appName } from '@/resources/base/operator';

/** Reads a file of the folder `documents` as HTML, with the app's name filled in. */
export const readDocument = (name: string) =>
  readFileSync(join(import.meta.dirname, 'documents', `${name}.html`), 'utf8').replaceAll('{appName}', () =>
    escapeHtml(appName),
  );

/** A complete web page in the app's colours, with this content. */
export function webPage(contentHtml: string) {
  const colours = readFileSync(join(import.meta.dirname, '../../src/styles/colours.css'), 'utf8');
  // Functions insert the texts as they are: in a text, `replace` would read "$" as a placeholder.
  return readDocument('page')
    .replace('<style>', () => `<style>${colours}`)
    .replace('<main></main>', () => `<main>${contentHtml}</main>`);
}

// Stand-ins for other companies' pages run in a sandbox, whether the app shows them in a frame or the browser opens
// them: so their scripts can't read the app's data.
ownServer.use('/service/*', async (c, next) => {
  await next();
  c.header('Content-Security-Policy', 'sandbox allow-scripts allow-forms allow-popups');
});

/**
 * The documents at each address: the two agreements (privacy, and terms of use), and stand-ins for the government's
 * services and for the mall's website. The app opens the agreements at the same addresses on real servers.
 */
const pages = {
  '/images/protocol.html': 'protocol',
  '/images/mobileProtocol.html': 'mobileProtocol',
  '/service/government': 'government',
  // The address of the mall's website if `VITE_SHOP_URL` isn't set (`src/core/settings.ts`).
  '/plugins/mobile/h5/mall/3/': 'shop',
};

for (const [path, name] of Object.entries(pages))
  ownServer.get(path, (c) => c.html(webPage(readDocument(name))));
