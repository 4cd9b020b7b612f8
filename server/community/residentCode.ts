import { randomBytes, randomInt } from 'node:crypto';
import { renderSVG } from 'uqr';
import { answer, answerAll, ownServer, Refusal } from '../base/answer';
import { insert, row, run, table } from '../base/database';
import { codeSwitch, QR_CODE_TTL, qrCode, temporaryCode } from '@/resources/community/residentCode';

// Codes by which a resident is recognised, so that a drop at a smart bin counts for them: a QR code, and a short
// number.

/** A short code for devices without a scanner. It is only an example: no simulated device reads it. */
answer(temporaryCode, () => String(randomInt(10_000)).padStart(4, '0'));

/** The back office decides whether residents can use their codes. Here they always can ("1"). */
answerAll(codeSwitch, () => [{ controlCode: '1' }]);

table(`CREATE TABLE qr_codes (
  code TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, until INTEGER NOT NULL
);`);

answer(qrCode, ({ user }) => {
  const code = randomBytes(16).toString('hex');
  run('DELETE FROM qr_codes WHERE until < ?', Date.now());
  insert('qr_codes', { code, account: user.id, until: Date.now() + QR_CODE_TTL });
  return `/code/jpg/${code}`;
});

/** The account that a QR code belongs to; undefined once the code has expired. */
export const residentOf = (code = '') =>
  row<{ account: number }>('SELECT account FROM qr_codes WHERE code = ? AND until > ?', code, Date.now())
    ?.account;

/**
 * The picture of a QR code: an SVG, in spite of its path. The code leads to the page with the simulated bins, on the
 * host from which the picture was requested.
 */
ownServer.get('/code/jpg/:code', (c) => {
  const code = c.req.param('code');
  if (!residentOf(code)) throw new Refusal('二维码已失效', 404);
  const binsPage = new URL(`/local/bins?code=${code}`, c.req.url);
  // Scanners need the white border.
  return c.body(renderSVG(binsPage.href, { border: 4 }), 200, { 'Content-Type': 'image/svg+xml' });
});
