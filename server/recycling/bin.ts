import { randomInt } from 'node:crypto';
import { upgradeWebSocket } from '@hono/node-server';
import { Hono } from 'hono';
import { bins, countDrop } from './simulatedBins';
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

/**
 * The server through which the app talks to the smart bins. These are simulated: after each scan, something is dropped.
 */
export const binServer = new Hono();

const accountOf = (id: number) => row<{ id: number }>('SELECT id FROM accounts WHERE id = ?', id)?.id;

binServer.get(
  BIN_PATH,
  upgradeWebSocket((c) => {
    const photos = `${atPort(c.req.url, String(settings.port))}/images/drops`;
    let resident: number | undefined;
    /** The timer of the next step. If the app disconnects before the first report, nothing has been dropped. */
    let nextStep: ReturnType<typeof setTimeout> | undefined;

    /**
     * Simulates a drop: the bin first reports its kind, then counts it and sends its photo, even if the app has
     * disconnected meanwhile.
     */
    function drop(bin: string, account: number, type: number, send: (reply: BinReply) => void) {
      clearTimeout(nextStep);
      nextStep = afterDelay(() => {
        send({ object: '识别成功', aiEntity: { type } });
        afterDelay(() => {
          countDrop(bin, account, type);
          send({ object: `${photos}/${type + 1}.png`, aiEntity: { type } });
        });
      });
    }

    /**
     * Runs a step of a drop after a moment. An error, as on a full disk, only ends this drop: the server keeps running.
     */
    function afterDelay(job: () => void) {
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
        const send = (reply: BinReply) => bin.send(JSON.stringify(reply));
        const message: Partial<BinRegisterMessage | BinButtonMessage> = Object(readJson(String(data)));
        const { id, object, func } = message;
        const registers = func === 'App.Request.Register';
        // The user's id when the app registers, and later the kind of waste whose button was tapped.
        const chosen = Number(object?.id) || 0;
        if (registers) resident = accountOf(chosen);
        // The app takes a message with the word "null" as a refusal, and shows all of it.
        if (!bins.has(String(id))) return bin.send('没有找到这个回收箱（编号 null）');
        if (!resident) return bin.send('没有找到您的账号（用户 null），请重新登录');
        if (registers) send({ code: 200 });
        const type = registers ? randomInt(binKinds.length) : chosen;
        if (binKinds[type]) drop(String(id), resident, type, send);
      },
      onClose: () => clearTimeout(nextStep),
    };
  }),
);
