import { randomInt } from 'node:crypto';
import { row, run, table, transaction } from './database';
import {
  SMS_CODE_TTL,
  MAX_CODE_TRIES,
  SMS_CODES_PAUSE,
  MAX_SMS_CODES,
  CODE_RESEND_INTERVAL,
} from '@/resources/base/smsCode';
import { MINUTE } from '@/resources/base/time';

table(
  'CREATE TABLE sms (phone TEXT PRIMARY KEY, code TEXT, at INTEGER NOT NULL, sent INTEGER, tries INTEGER);',
);

/** The latest code sent to a phone. */
interface SmsRow {
  /** The code; null once it has been used. */
  code: string | null;
  /** The time when the code was sent, in milliseconds. */
  at: number;
  /** The number of codes sent to this phone in a row, without a pause of `SMS_CODES_PAUSE` between them. */
  sent: number;
  /** The number of wrong tries with this code. */
  tries: number;
}
const smsOf = (phone: string) => row<SmsRow>('SELECT * FROM sms WHERE phone = ?', phone);

/**
 * Sends a new code to a phone number, or answers the reason why it can't. The mall's forms add "#form" to the number,
 * as in "13800000001#form": their codes are stored apart from those for the account, and aren't valid there.
 */
export function sendCode(phone: string): string | undefined {
  const last = smsOf(phone);
  const sinceLast = Date.now() - (last?.at ?? 0);
  // One second less, as the app's countdown may end a little early.
  if (sinceLast < CODE_RESEND_INTERVAL - 1000) return '验证码已发送，请稍后再试';
  const sent = sinceLast > SMS_CODES_PAUSE ? 1 : (last?.sent ?? 0) + 1;
  if (sent > MAX_SMS_CODES) return '验证码发送过于频繁，请一小时后再试';
  const code = String(randomInt(100_000, 1_000_000));
  run('INSERT OR REPLACE INTO sms VALUES (?, ?, ?, ?, 0)', phone, code, Date.now(), sent);
  console.log(`SMS to ${phone.split('#')[0]}: 您的验证码是 ${code}，${SMS_CODE_TTL / MINUTE}分钟内有效。`);
}

/** The last code sent to a phone number, also if it was for a form of the mall. */
export const lastCode = (phone: string) =>
  row<SmsRow>(
    `SELECT * FROM sms WHERE phone = ? OR instr(phone, ? || '#') = 1 ORDER BY at DESC`,
    phone,
    phone,
  )?.code;

/**
 * Checks a code and marks it as used, or answers why it is refused. With `keep` a valid code can be used again. After
 * too many wrong tries a code is invalid. Call this outside of other transactions: a rollback would undo the count of
 * tries.
 */
export function consumeSmsCode(phone: string, code: string, keep = false): string | undefined {
  return transaction(() => {
    const sms = smsOf(phone);
    // The answer to the form that has used the code may have been lost.
    if (sms && sms.code === null && Date.now() - sms.at < SMS_CODE_TTL)
      return '验证码已使用，可能已提交成功。再次提交请重新获取';
    const isValid =
      sms && sms.code === code && Date.now() - sms.at < SMS_CODE_TTL && sms.tries < MAX_CODE_TRIES;
    if (isValid && keep) return;
    run(
      isValid
        ? 'UPDATE sms SET code = NULL WHERE phone = ?'
        : 'UPDATE sms SET tries = tries + 1 WHERE phone = ?',
      phone,
    );
    return isValid ? undefined : '验证码错误或已过期';
  });
}
