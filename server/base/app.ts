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
  // The first header keeps other sites from showing the app in a frame, where a tap could be misused. The second one
  // keeps a page that has opened the app from navigating it later. It must depend on the address alone: a reload
  // doesn't tell how the page was opened, and if it brings another header than the first load, going back loads the app
  // anew, in the middle of a tap's action.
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
      // No other files of the project may be served, least of all the servers' records.
      fs: { allow: ['src', 'node_modules'] },
      // The pages of the phone apps, which have another origin, draw the app's pictures on posters.
      cors: { origin: [defaultAllowedOrigins, 'capacitor://localhost'] },
    },
    // The app's pages are addressed behind the #, so any other path without a file is answered with 404.
    appType: 'mpa',
    logLevel: 'warn',
  });
  server.all('*', async (c) => {
    const { incoming, outgoing } = c.env;
    await new Promise<void>((done) => {
      outgoing.on('close', done);
      // Vite only passes a request on after an error in the app's files, which it has logged.
      vite.middlewares(incoming, outgoing, () => outgoing.writeHead(500).end('See the console'));
    });
    // Removes the headers that were prepared for an answer by Hono: with them, Hono would send a second response.
    c.res = undefined;
    return (c.res = RESPONSE_ALREADY_SENT);
  });
}

async function serveBuild(server: Hono<{ Bindings: HttpBindings }>, root: string) {
  const page = await readFile(join(root, 'index.html'), 'utf8');
  // The second header makes the browser start a new process, which delays the first paint. It is left out if the user
  // has opened the app directly; from another site, the user is redirected to an address that keeps it.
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
      // The names of built files have a hash, so they never change; a picture may be up to an hour old.
      onFound: (path, c) =>
        c.header(
          'Cache-Control',
          path.includes('/assets/') ? 'public, max-age=31536000, immutable' : 'public, max-age=3600',
        ),
    }),
  );
}
