import { readFile } from 'node:fs/promises';
import type { Server } from 'node:http';
import { join } from 'node:path';
import type { HttpBindings } from '@hono/node-server';
import { serveStatic } from '@hono/node-server/serve-static';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { Hono } from 'hono';
import { settings } from './settings';

/**
 * Serves the app itself: from its sources, reloading on save, or a build of it (`APP_DIR`). `socket` is the HTTP server
 * below `server`: through it, open pages are told to reload.
 */
export async function serveApp(server: Hono<{ Bindings: HttpBindings }>, socket: Server) {
  // The first header keeps other sites from showing the app in a frame, where they could misuse a tap. The second
  // header keeps a page that has opened the app from navigating it later. A reload must bring the same second header as
  // the first load did: otherwise the browser loads the app anew when the user goes back. So the header may only depend
  // on the address, as a reload doesn't tell how the page was opened.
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
      // The pages of the phone apps, which have another origin, draw the app's pictures on posters. The origin of the
      // Android app, https://localhost, is one of the default origins.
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
  // `Cross-Origin-Opener-Policy` makes the browser start a new process, which delays the first paint. Users who open
  // the app directly don't need this header, so `/` omits it. Users who come from another site are redirected to
  // `/?linked`, which has it. Browsers that don't send `Sec-Fetch-Site` get the header at both addresses.
  server.get('/', (c) => {
    const openedFrom = c.req.header('Sec-Fetch-Site');
    c.header('Vary', 'Sec-Fetch-Site');
    if (openedFrom && c.req.query('linked') === undefined) {
      // 'none': the user has typed the address, or opened a bookmark.
      if (!['none', 'same-origin'].includes(openedFrom))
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
