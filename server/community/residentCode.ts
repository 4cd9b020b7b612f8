import { randomBytes, randomInt } from 'node:crypto';
import { renderSVG } from 'uqr';
import { answer, answerAll, ownServer, Refusal } from '../base/answer';
import { insert, row, run, table } from '../base/database';
import { codeSwitch, QR_LIVES, qrCode, temporaryCode } from '@/resources/community/residentCode';

answer(temporaryCode, () => String(randomInt(10_000)).padStart(4, '0'));

/** The back office lets residents use their codes. */
answerAll(codeSwitch, () => [{ controlCode: '1' }]);

table(`CREATE TABLE qr_codes (
  code TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, until INTEGER NOT NULL
);`);

answer(qrCode, ({ user }) => {
  const code = randomBytes(16).toString('hex');
  run('DELETE FROM qr_codes WHERE until < ?', Date.now());
  insert('qr_codes', { code, account: user.id, until: Date.now() + QR_LIVES });
  return `/code/jpg/${code}`;
});

/** Whose QR code this is, as long as it lives. */
export const residentOf = (code = '') =>
  row<{ account: number }>('SELECT account FROM qr_codes WHERE code = ? AND until > ?', code, Date.now())
    ?.account;

/** A phone that reads it opens the bins, at the address by which the picture was asked for. */
ownServer.get('/code/jpg/:code', (c) => {
  const code = c.req.param('code');
  if (!residentOf(code)) throw new Refusal('二维码已失效', 404);
  const bins = new URL(`/local/bins?code=${code}`, c.req.url);
  // Scanners find it by its white rim.
  return c.body(renderSVG(bins.href, { border: 4 }), 200, { 'Content-Type': 'image/svg+xml' });
});
