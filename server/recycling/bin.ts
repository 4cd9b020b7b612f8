import { randomInt } from 'node:crypto';
import { upgradeWebSocket } from '@hono/node-server';
import { Hono } from 'hono';
import { bins, recordDrop } from './simulatedBins';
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
 * The server through which the app talks to the smart bins. The bins are simulated: after a resident has scanned a
 * bin's QR code, it reports a random drop. If the resident taps the button for a kind of waste in the app, the bin
 * reports a drop of that kind instead.
 */
export const binServer = new Hono();

/** The same id, if there is such an account. */
const existingAccount = (id: number) => row<{ id: number }>('SELECT id FROM accounts WHERE id = ?', id)?.id;

binServer.get(
  BIN_PATH,
  upgradeWebSocket((c) => {
    // The photos are on the app's own server; the bins have another port.
    const photos = `${atPort(c.req.url, String(settings.port))}/images/drops`;
    let resident: number | undefined;
    /** The timer of a drop's next step. Nothing counts as dropped if the app disconnects before the first report. */
    let nextStep: ReturnType<typeof setTimeout> | undefined;

    /**
     * Simulates a drop: the bin first reports the kind of waste (`type`, an index of `binKinds`). Then it counts the
     * drop and sends its photo, even if the app has disconnected meanwhile. `object` is a text in the first report, and
     * the photo's address in the last.
     */
    function drop(bin: string, account: number, type: number, send: (reply: BinReply) => void) {
      clearTimeout(nextStep);
      nextStep = afterDelay(() => {
        send({ object: '识别成功', aiEntity: { type } });
        // This step isn't kept in `nextStep`, so nothing cancels it.
        afterDelay(() => {
          recordDrop(bin, account, type);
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
      onMessage({ data }, socket) {
        const send = (reply: BinReply) => socket.send(JSON.stringify(reply));
        // `Object` turns a message that isn't JSON into an empty record.
        const message: Partial<BinRegisterMessage | BinButtonMessage> = Object(readJson(String(data)));
        // `id` is the bin's.
        const { id, object, func } = message;
        const registers = func === 'App.Request.Register';
        // The id of the user who registers, or later the kind of waste whose button was tapped.
        const objectId = Number(object?.id) || 0;
        if (registers) resident = existingAccount(objectId);
        // A refusal is a plain text with the word "null" in it: by that word the app recognises it.
        if (!bins.has(String(id))) return socket.send('没有找到这个回收箱（编号 null）');
        if (!resident) return socket.send('没有找到您的账号（用户 null），请重新登录');
        if (registers) send({ code: 200 });
        const type = registers ? randomInt(binKinds.length) : objectId;
        if (binKinds[type]) drop(String(id), resident, type, send);
      },
      onClose: () => clearTimeout(nextStep),
    };
  }),
);
