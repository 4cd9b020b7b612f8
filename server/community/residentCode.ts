import { randomBytes, randomInt } from 'node:crypto';
import { renderSVG } from 'uqr';
import { answer, answerAll, ownServer, Refusal } from '../base/answer';
import { insert, row, run, table } from '../base/database';
import { codeSwitch, QR_CODE_TTL, qrCode, temporaryCode } from '@/resources/community/residentCode';

/** A short code that identifies the resident to devices without a scanner. None of the simulated ones reads it. */
answer(temporaryCode, () => String(randomInt(10_000)).padStart(4, '0'));

/** The back office decides whether residents can use their codes; here they always can. */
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
 * The picture of a QR code. It leads to the page with the simulated bins, on the host from which the picture was
 * requested.
 */
ownServer.get('/code/jpg/:code', (c) => {
  const code = c.req.param('code');
  if (!residentOf(code)) throw new Refusal('二维码已失效', 404);
  const bins = new URL(`/local/bins?code=${code}`, c.req.url);
  // Scanners need the white border.
  return c.body(renderSVG(bins.href, { border: 4 }), 200, { 'Content-Type': 'image/svg+xml' });
});
