import { ownServer } from '../../base/answer';
import { codePicture } from '../../base/qrCode';

/** The code by which a name is found in the chat. */
export const chatCode = (name: string) => `/local/chat/${encodeURIComponent(name)}`;

ownServer.get('/local/chat/:name', (c) => codePicture(c.req.param('name')));
