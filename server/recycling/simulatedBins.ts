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

/** The simulated smart bins of the neighbourhood: their places by their ids. */
export const bins = new Map([
  ['bin-1', '滨江花园 3号楼'],
  ['bin-2', '和平里小区 南门'],
  ['bin-3', '翠竹苑 活动室'],
  ['bin-4', '金桂家园 地库入口'],
]);

/**
 * The kinds of waste have other codes at the bins than in the records of drops. This list has the codes of the records;
 * their indexes are the codes of the bins.
 */
const recordCodes = binKinds.map((kind) => [0, 1, 2, 3].find((code) => dropKind(code) === kind)!);

// The number of all drops at each bin since the first start.
table('CREATE TABLE bin_drops (bin TEXT PRIMARY KEY, drops INTEGER NOT NULL);');

const cleaners = () =>
  rows<{ account: number }>('SELECT account FROM roles WHERE role = ?', roles.cleaner).map(
    ({ account }) => account,
  );

/**
 * Records a resident's drop at a bin, for which the resident gets points. `kind` is the bin's code for the kind of
 * waste. After every `BIN_CAPACITY` drops the bin is full: the cleaners are notified, and the bin is emptied shortly
 * after.
 */
export function recordDrop(bin: string, account: number, kind: number) {
  transaction(() => {
    addDrop(account, recordCodes[kind]!, DROP_POINTS);
    run('INSERT INTO bin_drops VALUES (?, 1) ON CONFLICT DO UPDATE SET drops = drops + 1', bin);
    const { drops } = row<{ drops: number }>('SELECT drops FROM bin_drops WHERE bin = ?', bin)!;
    const isFull = drops % BIN_CAPACITY === 0;
    if (!isFull) return;
    for (const cleaner of cleaners())
      notify(cleaner, 'full', `${bins.get(bin)}的智能回收箱已满，请及时清理。`);
    scheduleJob(settings.operatorDelay, 'bin emptied', bin);
  });
}

// Bins aren't assigned to cleaners, so the emptying is added to the records of every cleaner.
onJob('bin emptied', (bin) => cleaners().forEach((cleaner) => addCleaning(cleaner, bins.get(bin)!)));

/**
 * A page with all bins: `intro` stands above them, and `captionOf` answers the HTML below each. The picture
 * `thanks.png` shows a smart bin.
 */
const binsPage = (intro: string, captionOf: (bin: string) => string) => {
  const figures = [...bins].map(
    ([bin, place]) => `<figure id="${bin}"><img src="/pages/garbage-delivery/image/thanks.png" alt="" />
      <h2>${place}</h2>${captionOf(bin)}</figure>`,
  );
  return webPage(
    `<h1>智能回收箱</h1><p class="date">${intro}</p><div class="codes">${figures.join('')}</div>`,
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

/**
 * The page to which a resident's QR code leads: a drop at any bin counts for that resident. `lastBin` is the bin of the
 * drop that the resident has just made. The script switches the button off, so that a double tap isn't two drops.
 */
const dropPage = (code: string, lastBin?: string) =>
  binsPage(
    '请选择您面前的回收箱，积分会记到您的账号。',
    (bin) => `${bin === lastBin ? '投放成功，' : '每次 '}+${DROP_POINTS} 积分
      <form method="post" onsubmit="this.lastElementChild.disabled = true">
        <input type="hidden" name="code" value="${code}" /><input type="hidden" name="bin" value="${bin}" />
        <button>投放垃圾</button>
      </form>`,
  );

ownServer.get('/local/bins', (c) => {
  // `code` is the resident's, `taken` the bin of the last drop.
  const { code, taken } = c.req.query();
  if (!code) return c.html(codesPage());
  if (residentOf(code)) return c.html(dropPage(code, taken));
  return c.html(webPage('<h1>二维码已失效</h1><p>请在手机上重新打开“二维码”，再扫一次。</p>'), 404);
});

/** A drop by the form of `dropPage`. */
ownServer.post('/local/bins', limitFormBody, async (c) => {
  const fields: Record<string, unknown> = await c.req.parseBody().catch(() => ({}));
  const [code, bin] = [String(fields.code), String(fields.bin)];
  const resident = residentOf(code);
  // Shows the page again, which tells if the code has expired.
  if (!resident || !bins.has(bin)) return c.redirect(`/local/bins?${new URLSearchParams({ code })}`, 303);
  // Smart bins recognise the kind of waste by themselves, and this form doesn't ask for it: so it is random.
  recordDrop(bin, resident, randomInt(binKinds.length));
  // Without this redirect, a reload of the page would record the same drop again.
  return c.redirect(`/local/bins?code=${code}&taken=${bin}#${bin}`, 303);
});
