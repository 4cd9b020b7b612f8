import type { Server } from 'node:http';
import { createAdaptorServer, type HttpBindings } from '@hono/node-server';
import { Hono } from 'hono';
import { demo } from './accounts';
import { serveApp } from './app';
import { openDatabase } from './database';
import './login';
import { mallServer } from './mall';
import './mallSettings';
import { ownServer } from './own';
import './places';
import { settings } from './settings';

openDatabase();

const server = new Hono<{ Bindings: HttpBindings }>();
server.route('/', ownServer);
server.route('/', mallServer);
server.post('*', (c) => c.json({ status: 500, message: '尚未开放' }, 404));

const socket = createAdaptorServer({ fetch: server.fetch }) as Server;
await serveApp(server, socket);

socket.on('error', (error: NodeJS.ErrnoException) => {
  if (error.code !== 'EADDRINUSE') throw error;
  console.error(`Port ${port} is taken. Free it, or choose others with PORT, POINTS_PORT and BIN_PORT.`);
  process.exit(1);
});

const { port, host, demoPassword } = settings;
socket.listen(port, host, () => {
  console.log(`
  Vorn runs at       http://${host}:${port}
  Demo accounts      ${demo.resident} resident · ${demo.recycler} recycler · ${demo.owner} station owner
  Their password     ${demoPassword}
  SMS codes          appear here, and at http://${host}:${port}/local/sms/<phone number>
`);
});
