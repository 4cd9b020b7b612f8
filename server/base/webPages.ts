import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { ownServer } from './answer';
import { escapeHtml } from './markup';
import { appName } from '@/resources/base/operator';

export const readDocument = (name: string) =>
  readFileSync(join(import.meta.dirname, 'documents', `${name}.html`), 'utf8').replaceAll('{appName}', () =>
    escapeHtml(appName),
  );

/** A complete web page in the app's colours, with `text` as its HTML. */
export function webPage(text: string) {
  const colours = readFileSync(join(import.meta.dirname, '../../src/styles/colours.css'), 'utf8');
  return readDocument('page')
    .replace('<style>', () => `<style>${colours}`)
    .replace('<main></main>', () => `<main>${text}</main>`);
}

// Stand-ins for other companies' pages run in a sandbox, inside and outside of the app's frame: they never get at the
// app's data.
ownServer.use('/service/*', async (c, next) => {
  await next();
  c.header('Content-Security-Policy', 'sandbox allow-scripts allow-forms allow-popups');
});

/**
 * The agreements, and stand-ins for other companies' pages: government services, and the mall's storefront on the web.
 */
const pages = {
  '/images/protocol.html': 'protocol',
  '/images/mobileProtocol.html': 'mobileProtocol',
  '/service/government': 'government',
  '/plugins/mobile/h5/mall/3/': 'shop',
};

for (const [path, name] of Object.entries(pages))
  ownServer.get(path, (c) => c.html(webPage(readDocument(name))));
