import './base/zone'; // sets the time zone, before other files read the clock
import { readdirSync } from 'node:fs';
import type { Server } from 'node:http';
import { createAdaptorServer, type HttpBindings } from '@hono/node-server';
import { Hono, type Env } from 'hono';
import { compress } from 'hono/compress';
import { WebSocketServer } from 'ws';
import { demo } from './base/accountRecords';
import { mallServer, ownServer, pointsServer } from './base/answer';
import { serveApp } from './base/app';
import { openDatabase } from './base/database';
import { runDueJobs } from './base/due';
import { settings } from './base/settings';
import { binServer } from './recycling/bin';

const { port, pointsPort, binPort, host, dataDir, demoPassword } = settings;

function stop(reason: string): never {
  console.error(reason);
  process.exit(1);
}

let answerRequests = () => {};
const started = new Promise<void>((resolve) => (answerRequests = resolve));

/**
 * Takes a port before any record is changed, so that a start without free ports leaves no trace. Requests wait until
 * `answerRequests` is called.
 */
async function listen<E extends Env>(app: Hono<E>, port: number, options = {}) {
  const fetch = async (request: Request, env: unknown) => {
    await started;
    return app.fetch(request, env as E['Bindings']);
  };
  const socket = createAdaptorServer({ fetch, ...options }) as Server;
  await new Promise<void>((ready) => {
    socket.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code !== 'EADDRINUSE') throw error;
      stop(`Port ${port} is taken. Free it, or choose others with PORT, POINTS_PORT and BIN_PORT.`);
    });
    socket.listen(port, host, ready);
  });
  return socket;
}

const server = new Hono<{ Bindings: HttpBindings }>();
const socket = await listen(server, port);
await listen(pointsServer, pointsPort);
await listen(binServer, binPort, {
  websocket: { server: new WebSocketServer({ noServer: true, maxPayload: 10_000 }) },
});

// Each file registers its tables, and its answers to calls. The pattern leaves out tests, as their names have a second
// dot, and this file, as it is in no folder.
for (const file of readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' }).sort())
  if (/^\w+[/\\](\w+[/\\])?\w+\.ts$/.test(file)) await import(`./${file}`);

try {
  openDatabase();
} catch (error) {
  if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error;
  stop(`Another copy works on the records in ${dataDir}. Stop it, or choose another folder with DATA_DIR.`);
}

// Long lists and the mall's pages have large answers.
server.use(compress());
server.route('/', ownServer);
server.route('/', mallServer);
// Calls that neither of these two servers knows.
server.post('*', (c) => c.json({ status: 500, message: '尚未开放' }, 404));
await serveApp(server, socket);
answerRequests();
runDueJobs();

console.log(`
  The app runs at    http://${host}:${port}
  Demo accounts      ${demo.resident} resident · ${demo.recycler} recycler · ${demo.owner} station owner
                     ${demo.member} in the resident's family · ${demo.tenant} tenant of the station owner
                     ${demo.merchant} owner of a shop in the mall · ${demo.admin} admin of the mall
                     ${demo.clerk} clerk at the counter of one of its stores
  Their password     ${demoPassword}
  SMS codes          appear here, and at http://${host}:${port}/local/sms/<phone number>
  Smart bins         have their QR codes at http://${host}:${port}/local/bins
`);
