import type { Server } from 'node:http';
import { createAdaptorServer, type HttpBindings } from '@hono/node-server';
import { Hono } from 'hono';
import { WebSocketServer } from 'ws';
import { demo } from './base/accounts';
import './account/address';
import { serveApp } from './base/app';
import './mall/article';
import './base/banner';
import { binServer } from './recycling/bin';
import './community/code';
import { openDatabase } from './base/database';
import './recycling/drop';
import './community/forum';
import './recycling/guide';
import './account/account';
import { mallServer } from './base/mall';
import './mall/config';
import './mall/user';
import './town/map';
import './community/notice';
import './account/outsideLogin';
import { ownServer } from './base/own';
import './base/payments';
import './base/photo';
import './recycling/pickup';
import './town/places';
import { pointsServer } from './base/points';
import './storefront/pointsGoods';
import './account/role';
import './mall/rules';
import { settings } from './base/settings';
import './mall/sharing';
import './recycling/sorting';
import './recycling/station';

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
