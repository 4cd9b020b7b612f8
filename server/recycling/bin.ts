import { randomInt } from 'node:crypto';
import { upgradeWebSocket } from '@hono/node-server';
import { Hono } from 'hono';
import { renderSVG } from 'uqr';
import { webPage } from '../mall/article';
import { row } from '../base/database';
import { addDrop } from './drop';
import { ownServer, readJson } from '../base/own';
import { settings } from '../base/settings';
import { atPort } from '@/core/settings';
import {
  BIN_PATH,
  binKinds,
  type BinButtonMessage,
  type BinRegisterMessage,
  type BinReply,
} from '@/resources/recycling/bin';
import { dropKind } from '@/resources/recycling/drop';

/** The service that the smart bins speak through. Whoever stands before one of these has brought something. */
export const binServer = new Hono();

const bins = new Map([
  ['bin-1', '滨江花园 3号楼'],
  ['bin-2', '和平里小区 南门'],
  ['bin-3', '翠竹苑 活动室'],
  ['bin-4', '金桂家园 地库入口'],
]);

const EARNED = 2;
/** The drop records have the bins' kinds under other numbers. */
const recorded = binKinds.map((kind) => [0, 1, 2, 3].find((code) => dropKind(code) === kind)!);

const accountOf = (id: number) => row<{ id: number }>('SELECT id FROM accounts WHERE id = ?', id)?.id;

binServer.get(
  BIN_PATH,
  upgradeWebSocket((c) => {
    const photos = `${atPort(c.req.url, String(settings.port))}/images/drops`;
    let resident: number | undefined;
    let next: ReturnType<typeof setTimeout> | undefined;

    /** The bin names what has been dropped; then it counts and shows it. */
    function drop(account: number, type: number, say: (reply: BinReply) => void) {
      clearTimeout(next);
      next = setTimeout(() => {
        say({ object: '识别成功', aiEntity: { type } });
        next = setTimeout(() => {
          addDrop(account, recorded[type]!, EARNED);
          say({ object: `${photos}/${type + 1}.png`, aiEntity: { type } });
        }, settings.operatorDelay);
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
        if (binKinds[type]) drop(resident, type, say);
      },
      onClose: () => clearTimeout(next),
    };
  }),
);

const sticker = ([id, place]: [string, string]) => {
  const code = JSON.stringify({ id });
  return `<figure><img src="/pages/garbage-delivery/image/thanks.png" alt="" />
    <h2>${place}</h2>扫码投放，每次 +${EARNED} 积分${renderSVG(code)}<code>${code}</code></figure>`;
};

/** To be scanned from the screen, or printed and put on a real bin. */
ownServer.get('/local/bins', (c) =>
  c.html(
    webPage(`<h1>智能回收箱</h1>
      <p class="date">在首页点“扫一扫”，扫描下面的二维码；没有相机时，可以选择二维码的截图，或输入它下方的文字。</p>
      <div class="codes">${[...bins].map(sticker).join('')}</div>`),
  ),
);
