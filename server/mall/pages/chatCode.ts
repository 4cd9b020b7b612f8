import { ownServer } from '../../base/answer';
import { qrCodePng } from '../../base/qrCode';

/** The address of a QR code by which a contact is added in the chat app. */
export const chatCode = (name: string) => `/local/chat/${encodeURIComponent(name)}`;

ownServer.get('/local/chat/:name', (c) => qrCodePng(c.req.param('name')));
