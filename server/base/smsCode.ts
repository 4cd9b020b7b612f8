import { randomInt } from 'node:crypto';
import { row, run, table, transaction } from './database';

table(
  'CREATE TABLE sms (phone TEXT PRIMARY KEY, code TEXT, at INTEGER NOT NULL, sent INTEGER, tries INTEGER);',
);

const MINUTE = 60_000;
const CODE_LIVES = 5 * MINUTE;

interface SmsRow {
  /** Gone once it is used. */
  code: string | null;
  at: number;
  sent: number;
  tries: number;
}
const smsOf = (phone: string) => row<SmsRow>('SELECT * FROM sms WHERE phone = ?', phone);

/**
 * Sends a new verification code: one a minute, and ten before an hour's rest. Answers the reason why not. What isn't a
 * login has codes of its own: "13800000001#form".
 */
export function sendCode(phone: string): string | undefined {
  const last = smsOf(phone);
  const quiet = Date.now() - (last?.at ?? 0);
  if (quiet < MINUTE - 1000) return '验证码已发送，请稍后再试';
  const sent = quiet > 60 * MINUTE ? 1 : (last?.sent ?? 0) + 1;
  if (sent > 10) return '验证码发送过于频繁，请一小时后再试';
  const code = String(randomInt(100_000, 1_000_000));
  run('INSERT OR REPLACE INTO sms VALUES (?, ?, ?, ?, 0)', phone, code, Date.now(), sent);
  console.log(`SMS to ${phone.split('#')[0]}: 您的验证码是 ${code}，5分钟内有效。`);
}

/** What a number was sent last, for whatever. */
export const lastCode = (phone: string) =>
  row<SmsRow>(
    `SELECT * FROM sms WHERE phone = ? OR instr(phone, ? || '#') = 1 ORDER BY at DESC`,
    phone,
    phone,
  )?.code;

/**
 * Uses a code up, or answers why it can't be; with `keep` it stays good. Five wrong ones, and it is worth nothing any
 * more: that has to stand also where what came with them is undone.
 */
export function takeCode(phone: string, code: string, keep = false): string | undefined {
  return transaction(() => {
    const sms = smsOf(phone);
    // Perhaps the answer to the form that used it has got lost.
    if (sms && sms.code === null && Date.now() - sms.at < CODE_LIVES)
      return '验证码已使用，刚才的提交可能已经成功；如需再次提交，请重新获取验证码';
    const good = sms && sms.code === code && Date.now() - sms.at < CODE_LIVES && sms.tries < 5;
    if (good && keep) return;
    run(
      good
        ? 'UPDATE sms SET code = NULL WHERE phone = ?'
        : 'UPDATE sms SET tries = tries + 1 WHERE phone = ?',
      phone,
    );
    return good ? undefined : '验证码错误或已过期';
  });
}
