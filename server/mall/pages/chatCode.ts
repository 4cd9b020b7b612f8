import { ownServer } from '../../base/answer';
import { qrCodePng } from '../../base/qrCode';

/**
 * The address of a QR code that adds somebody as a contact in the chat app; `name` is their name there. This server
 * draws a code that only contains the name.
 */
export const chatCode = (name: string) => `/local/chat/${encodeURIComponent(name)}`;

ownServer.get('/local/chat/:name', (c) => qrCodePng(c.req.param('name')));
