import { own } from '../base/call';
import { dateOf } from '../base/format';

/** The states of an application to become a recycler. */
export const ACCEPTED = 1;
export const WAITING = 2;
export const REFUSED = 3;

/** The minimum age of recyclers. */
export const MIN_AGE = 18;

/** Whether a user is old enough, by the date of birth in the ID-card number. */
export function isOldEnough(identity: string) {
  // The seventh to the fourteenth digit of the number.
  const birthday = identity.replace(/^.{6}(\d{4})(\d\d)(\d\d).*$/, '$1-$2-$3');
  const comingOfAge = dateOf(birthday);
  comingOfAge.setFullYear(comingOfAge.getFullYear() + MIN_AGE);
  return comingOfAge <= new Date();
}

/**
 * The state of an application that was sent at the time `at`. The simulated back office decides after `decisionDelay`
 * milliseconds, and refuses minors. Only accepted applicants can take pickups.
 */
export function applicationState(
  { at, identity }: { at: number; identity: string },
  decisionDelay: number,
): NonNullable<RecyclerRecord['recoveryCode']> {
  if (Date.now() - at < decisionDelay) return WAITING;
  return isOldEnough(identity) ? ACCEPTED : REFUSED;
}

/** The server's record of an applicant. */
export interface RecyclerRecord {
  /** The state of the user's application; null if there is none. */
  recoveryCode: typeof ACCEPTED | typeof WAITING | typeof REFUSED | null;
  name: string | null;
  phone: string | null;
  /** The ID-card number. */
  identity: string | null;
}

export interface RecyclerApplication {
  username: string;
  phone: string;
  identity: string;
  /** The area in which the applicant wants to collect: "北京市 市辖区 东城区". */
  area: string;
}

export const myRecyclerRecord = own<void, RecyclerRecord>('/wx/recoveryUser', { changes: false });

export const applyAsRecycler = own<RecyclerApplication>('/wx/recovery', { once: true });
