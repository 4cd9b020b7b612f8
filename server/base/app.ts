import { readFile } from 'node:fs/promises';
import type { Server } from 'node:http';
import { join } from 'node:path';
import type { HttpBindings } from '@hono/node-server';
import { serveStatic } from '@hono/node-server/serve-static';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { Hono } from 'hono';
import { settings } from './settings';

/** Serves the app itself: from its sources, reloading on save, or as it was built. */
export async function serveApp(server: Hono<{ Bindings: HttpBindings }>, socket: Server) {
  // In a page of others, a tap could be made to mean something else, and one that has opened the app could go on leading it.
  // A reload doesn't tell how the page was opened, and where it brings another header than before, the browser loads the
  // app anew on the way back, in the middle of what a tap does: only the address decides who gets the second.
  server.use((c, next) => {
    c.env.outgoing.setHeader('Content-Security-Policy', "frame-ancestors 'self'");
    c.env.outgoing.setHeader('Cross-Origin-Opener-Policy', 'same-origin');
    return next();
  });
  if (settings.appDir) return serveBuild(server, settings.appDir);
  const { createServer, defaultAllowedOrigins } = await import('vite');
  const vite = await createServer({
    server: {
      middlewareMode: true,
      hmr: { server: socket },
      // Nothing else in this folder is the app's, least of all the records.
      fs: { allow: ['src', 'node_modules'] },
      // A phone's pages draw the app's pictures on posters.
      cors: { origin: [defaultAllowedOrigins, 'capacitor://localhost'] },
    },
    // Pages have their addresses behind the #: any other file that isn't there is missing, and says so.
    appType: 'mpa',
    logLevel: 'warn',
  });
  server.all('*', async (c) => {
    const { incoming, outgoing } = c.env;
    await new Promise<void>((done) => {
      outgoing.on('close', done);
      // What it has no answer to is a mistake in the app's files, which it has told the console.
      vite.middlewares(incoming, outgoing, () => outgoing.writeHead(500).end('See the console'));
    });
    // With headers that were meant for an answer of ours, a second one would be sent.
    c.res = undefined;
    return (c.res = RESPONSE_ALREADY_SENT);
  });
}

async function serveBuild(server: Hono<{ Bindings: HttpBindings }>, root: string) {
  const page = await readFile(join(root, 'index.html'), 'utf8');
  // For that second header the browser begins a new process, and the app paints later: people who come by themselves do
  // without. Whoever comes from another site gets an address that keeps it.
  server.get('/', (c) => {
    const from = c.req.header('Sec-Fetch-Site');
    c.header('Vary', 'Sec-Fetch-Site');
    if (from && c.req.query('linked') === undefined) {
      if (!['none', 'same-origin'].includes(from))
        return c.redirect(`/?linked${new URL(c.req.url).search.replace('?', '&')}`);
      c.env.outgoing.removeHeader('Cross-Origin-Opener-Policy');
    }
    return c.html(page);
  });
  server.get(
    '*',
    serveStatic({
      root,
      // Built files carry a hash in their names; a picture may be an hour old.
      onFound: (path, c) =>
        c.header(
          'Cache-Control',
          path.includes('/assets/') ? 'public, max-age=31536000, immutable' : 'public, max-age=3600',
        ),
    }),
  );
}
