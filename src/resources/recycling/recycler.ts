import { own } from '../base/call';
import { dateOf } from '../base/format';

/** Where an application to become a recycler stands. */
export const ACCEPTED = 1;
export const WAITING = 2;
export const REFUSED = 3;

/** How old recyclers have to be. */
export const LEAST_AGE = 18;

/** Whether somebody is old enough, by the number of their ID card. */
export function isOldEnough(identity: string) {
  const born = identity.replace(/^.{6}(\d{4})(\d\d)(\d\d).*$/, '$1-$2-$3');
  const grown = dateOf(born);
  grown.setFullYear(grown.getFullYear() + LEAST_AGE);
  return grown <= new Date();
}

/**
 * Where an application of this moment stands. The back office takes its time, in milliseconds, and takes no children. Only
 * who is accepted can take pickups.
 */
export function decision(
  { at, identity }: { at: number; identity: string },
  time: number,
): NonNullable<RecyclerRecord['recoveryCode']> {
  if (Date.now() - at < time) return WAITING;
  return isOldEnough(identity) ? ACCEPTED : REFUSED;
}

/** What the server knows of an applicant. */
export interface RecyclerRecord {
  /** Null before the first application. */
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
  /** Where the applicant wants to collect: "北京市 市辖区 东城区". */
  area: string;
}

export const myRecyclerRecord = own<void, RecyclerRecord>('/wx/recoveryUser', { changes: false });

export const applyAsRecycler = own<RecyclerApplication>('/wx/recovery', { once: true });
