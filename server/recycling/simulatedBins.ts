import { randomInt } from 'node:crypto';
import { renderSVG } from 'uqr';
import { addDrop } from './drop';
import { ownServer, limitFormBody } from '../base/answer';
import { row, rows, run, table, transaction } from '../base/database';
import { scheduleJob, onJob } from '../base/due';
import { settings } from '../base/settings';
import { webPage } from '../base/webPages';
import { residentOf } from '../community/residentCode';
import { addCleaning } from '../community/device';
import { notify } from '../community/notice';
import { roles } from '@/resources/account/account';
import { BIN_CAPACITY, binKinds } from '@/resources/recycling/bin';
import { DROP_POINTS, dropKind } from '@/resources/recycling/drop';

/** The simulated smart bins of the neighbourhood: id and place. */
export const bins = new Map([
  ['bin-1', '滨江花园 3号楼'],
  ['bin-2', '和平里小区 南门'],
  ['bin-3', '翠竹苑 活动室'],
  ['bin-4', '金桂家园 地库入口'],
]);

/** Bins and drop records number the kinds of waste differently: this has the record's number for each of the bins'. */
const recordedTypes = binKinds.map((kind) => [0, 1, 2, 3].find((code) => dropKind(code) === kind)!);

table('CREATE TABLE bin_drops (bin TEXT PRIMARY KEY, drops INTEGER NOT NULL);');

const cleaners = () =>
  rows<{ account: number }>('SELECT account FROM roles WHERE role = ?', roles.cleaner).map(
    ({ account }) => account,
  );

/**
 * Counts a resident's drop at a bin. When the bin is full, the cleaners are notified, and shortly after it is emptied.
 */
export function countDrop(bin: string, account: number, kind: number) {
  transaction(() => {
    addDrop(account, recordedTypes[kind]!, DROP_POINTS);
    run('INSERT INTO bin_drops VALUES (?, 1) ON CONFLICT DO UPDATE SET drops = drops + 1', bin);
    if (row<{ drops: number }>('SELECT drops FROM bin_drops WHERE bin = ?', bin)!.drops % BIN_CAPACITY)
      return;
    for (const cleaner of cleaners())
      notify(cleaner, 'full', `${bins.get(bin)}的智能回收箱已满，请及时清理。`);
    scheduleJob(settings.operatorDelay, 'bin emptied', bin);
  });
}

onJob('bin emptied', (bin) => cleaners().forEach((cleaner) => addCleaning(cleaner, bins.get(bin)!)));

const binsPage = (line: string, below: (bin: string) => string) => {
  const figures = [...bins].map(
    ([bin, place]) => `<figure id="${bin}"><img src="/pages/garbage-delivery/image/thanks.png" alt="" />
      <h2>${place}</h2>${below(bin)}</figure>`,
  );
  return webPage(
    `<h1>智能回收箱</h1><p class="date">${line}</p><div class="codes">${figures.join('')}</div>`,
  );
};

/** The page with the bins' QR codes, to be scanned from the screen, or printed and put on a real bin. */
const codesPage = () =>
  binsPage(
    '在首页点“扫一扫”，扫描下面的二维码；没有相机时，可以选择二维码的截图，或输入它下方的文字。',
    (id) => {
      const code = JSON.stringify({ id });
      return `扫码投放，每次 +${DROP_POINTS} 积分${renderSVG(code)}<code>${code}</code>`;
    },
  );

/** The page that a resident's QR code leads to: a drop at any bin counts for that resident. */
const dropPage = (code: string, taken?: string) =>
  binsPage(
    '请选择您面前的回收箱，积分会记到您的账号。',
    (bin) => `${bin === taken ? '投放成功，' : '每次 '}+${DROP_POINTS} 积分
      <form method="post" onsubmit="this.lastElementChild.disabled = true">
        <input type="hidden" name="code" value="${code}" /><input type="hidden" name="bin" value="${bin}" />
        <button>投放垃圾</button>
      </form>`,
  );

ownServer.get('/local/bins', (c) => {
  const { code, taken } = c.req.query();
  if (!code) return c.html(codesPage());
  if (residentOf(code)) return c.html(dropPage(code, taken));
  return c.html(webPage('<h1>二维码已失效</h1><p>请在手机上重新打开“二维码”，再扫一次。</p>'), 404);
});

ownServer.post('/local/bins', limitFormBody, async (c) => {
  const fields: Record<string, unknown> = await c.req.parseBody().catch(() => ({}));
  const [code, bin] = [String(fields.code), String(fields.bin)];
  const resident = residentOf(code);
  if (!resident || !bins.has(bin)) return c.redirect(`/local/bins?${new URLSearchParams({ code })}`, 303);
  countDrop(bin, resident, randomInt(binKinds.length));
  // After this redirect, a reload of the page drops nothing again.
  return c.redirect(`/local/bins?code=${code}&taken=${bin}#${bin}`, 303);
});
