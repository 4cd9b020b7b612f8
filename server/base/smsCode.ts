import { randomInt } from 'node:crypto';
import { row, run, table, transaction } from './database';
import { CODE_LIVES, CODE_TRIES, CODES_REST, MOST_CODES, NEXT_CODE } from '@/resources/base/smsCode';
import { MINUTE } from '@/resources/base/time';

table(
  'CREATE TABLE sms (phone TEXT PRIMARY KEY, code TEXT, at INTEGER NOT NULL, sent INTEGER, tries INTEGER);',
);

interface SmsRow {
  /** Gone once it is used. */
  code: string | null;
  at: number;
  sent: number;
  tries: number;
}
const smsOf = (phone: string) => row<SmsRow>('SELECT * FROM sms WHERE phone = ?', phone);

/**
 * Sends a new verification code. Answers the reason why not. What isn't a
 * login has codes of its own: "13800000001#form".
 */
export function sendCode(phone: string): string | undefined {
  const last = smsOf(phone);
  const quiet = Date.now() - (last?.at ?? 0);
  if (quiet < NEXT_CODE - 1000) return '验证码已发送，请稍后再试';
  const sent = quiet > CODES_REST ? 1 : (last?.sent ?? 0) + 1;
  if (sent > MOST_CODES) return '验证码发送过于频繁，请一小时后再试';
  const code = String(randomInt(100_000, 1_000_000));
  run('INSERT OR REPLACE INTO sms VALUES (?, ?, ?, ?, 0)', phone, code, Date.now(), sent);
  console.log(`SMS to ${phone.split('#')[0]}: 您的验证码是 ${code}，${CODE_LIVES / MINUTE}分钟内有效。`);
}

/** What a number was sent last, for whatever. */
export const lastCode = (phone: string) =>
  row<SmsRow>(
    `SELECT * FROM sms WHERE phone = ? OR instr(phone, ? || '#') = 1 ORDER BY at DESC`,
    phone,
    phone,
  )?.code;

/**
 * Uses a code up, or answers why it can't be; with `keep` it stays good. After some wrong ones it is worth nothing any
 * more: that has to stand also where what came with them is undone.
 */
export function takeCode(phone: string, code: string, keep = false): string | undefined {
  return transaction(() => {
    const sms = smsOf(phone);
    // Perhaps the answer to the form that used it has got lost.
    if (sms && sms.code === null && Date.now() - sms.at < CODE_LIVES)
      return '验证码已使用，可能已提交成功。再次提交请重新获取';
    const good = sms && sms.code === code && Date.now() - sms.at < CODE_LIVES && sms.tries < CODE_TRIES;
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
