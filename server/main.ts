import type { Server } from 'node:http';
import { createAdaptorServer, type HttpBindings } from '@hono/node-server';
import { Hono } from 'hono';
import { WebSocketServer } from 'ws';
import { demo } from './accounts';
import './addresses';
import { serveApp } from './app';
import './articles';
import './banners';
import { binServer } from './bins';
import './codes';
import { openDatabase } from './database';
import './drops';
import './forum';
import './guide';
import './login';
import { mallServer } from './mall';
import './mallSettings';
import './mallUsers';
import './map';
import './notices';
import './outsideLogin';
import { ownServer } from './own';
import './payments';
import './photos';
import './pickups';
import './places';
import { pointsServer } from './points';
import './pointsGoods';
import './roles';
import './rules';
import { settings } from './settings';
import './sharing';
import './sorting';
import './stations';

openDatabase();

const server = new Hono<{ Bindings: HttpBindings }>();
server.route('/', ownServer);
server.route('/', mallServer);
server.post('*', (c) => c.json({ status: 500, message: '尚未开放' }, 404));

const socket = createAdaptorServer({ fetch: server.fetch }) as Server;
await serveApp(server, socket);

const { port, pointsPort, binPort, host, demoPassword } = settings;

function listen(socket: Server, port: number, ready = () => {}) {
  socket.on('error', (error: NodeJS.ErrnoException) => {
    if (error.code !== 'EADDRINUSE') throw error;
    console.error(`Port ${port} is taken. Free it, or choose others with PORT, POINTS_PORT and BIN_PORT.`);
    process.exit(1);
  });
  socket.listen(port, host, ready);
}

listen(createAdaptorServer({ fetch: pointsServer.fetch }) as Server, pointsPort);
const websocket = { server: new WebSocketServer({ noServer: true, maxPayload: 10_000 }) };
listen(createAdaptorServer({ fetch: binServer.fetch, websocket }) as Server, binPort);
listen(socket, port, () => {
  console.log(`
  Vorn runs at       http://${host}:${port}
  Demo accounts      ${demo.resident} resident · ${demo.recycler} recycler · ${demo.owner} station owner
  Their password     ${demoPassword}
  SMS codes          appear here, and at http://${host}:${port}/local/sms/<phone number>
  Smart bins         have their QR codes at http://${host}:${port}/local/bins
`);
});
