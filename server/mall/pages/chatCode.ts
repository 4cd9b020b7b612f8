import { ownServer } from '../../base/answer';
import { qrCodePng } from '../../base/qrCode';

/**
 * The address of the QR code on a shop's page by which users add the shop's manager as a contact in the chat app;
 * `name` is the manager's name there. This server draws a code that only contains the name.
 */
export const chatCode = (name: string) => `/local/chat/${encodeURIComponent(name)}`;

ownServer.get('/local/chat/:name', (c) => qrCodePng(c.req.param('name')));
