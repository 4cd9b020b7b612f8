import { randomInt } from 'node:crypto';
import { upgradeWebSocket } from '@hono/node-server';
import { Hono } from 'hono';
import { bins, takeDrop } from './simulatedBins';
import { readJson } from '../base/answer';
import { row } from '../base/database';
import { settings } from '../base/settings';
import {
  BIN_PATH,
  binKinds,
  type BinButtonMessage,
  type BinRegisterMessage,
  type BinReply,
} from '@/resources/recycling/bin';
import { atPort } from '@/resources/base/call';

/** The service that the smart bins speak through. Whoever stands before one of these has brought something. */
export const binServer = new Hono();

const accountOf = (id: number) => row<{ id: number }>('SELECT id FROM accounts WHERE id = ?', id)?.id;

binServer.get(
  BIN_PATH,
  upgradeWebSocket((c) => {
    const photos = `${atPort(c.req.url, String(settings.port))}/images/drops`;
    let resident: number | undefined;
    /** Until the bin has reported something, whoever walks away has dropped nothing. */
    let begins: ReturnType<typeof setTimeout> | undefined;

    /** The bin names what has been dropped; then it counts and shows it, whether or not anybody still listens. */
    function drop(bin: string, account: number, type: number, say: (reply: BinReply) => void) {
      clearTimeout(begins);
      begins = soon(() => {
        say({ object: '识别成功', aiEntity: { type } });
        soon(() => {
          takeDrop(bin, account, type);
          say({ object: `${photos}/${type + 1}.png`, aiEntity: { type } });
        });
      });
    }

    /** What goes wrong here, as on a full disk, is this drop's alone: the servers go on. */
    function soon(job: () => void) {
      return setTimeout(() => {
        try {
          job();
        } catch (error) {
          console.error(error);
        }
      }, settings.operatorDelay);
    }

    return {
      onMessage({ data }, bin) {
        const say = (reply: BinReply) => bin.send(JSON.stringify(reply));
        const message: Partial<BinRegisterMessage | BinButtonMessage> = Object(readJson(String(data)));
        const { id, object, func } = message;
        const registers = func === 'App.Request.Register';
        const chosen = Number(object?.id) || 0;
        if (registers) resident = accountOf(chosen);
        // The word "null" is how bins say no; the app shows the whole text.
        if (!bins.has(String(id))) return bin.send('没有找到这个回收箱（编号 null）');
        if (!resident) return bin.send('没有找到您的账号（用户 null），请重新登录');
        if (registers) say({ code: 200 });
        const type = registers ? randomInt(binKinds.length) : chosen;
        if (binKinds[type]) drop(String(id), resident, type, say);
      },
      onClose: () => clearTimeout(begins),
    };
  }),
);
