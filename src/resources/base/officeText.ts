import { own } from './call';

/** Declares a call that loads a text or poster by its subject (`typeId`). */
const officeRecord = <Told>() => own<{ typeId: number | string }, Told>('/other/selectHash');

/** A text of the back office. `typeId` 1: advice for users who book a pickup, 3: the rules for spending points. */
export const officeText = officeRecord<{ content: string }>();

/** The poster behind the form for companies' enquiries; all distances are in px. */
export interface Poster {
  img: string;
  /** The background picture of the form's submit button. */
  button: string;
  /** The minimum height of the poster. */
  height: number | string;
  /** The distance of the form from the top. */
  formHeight: number | string;
  /** The phone number for enquiries, and its distance from the top. */
  phone: string;
  phoneHeight: number | string;
}

/** The `typeId` for `officePoster`. */
export const INVESTMENT_POSTER = '招商';
export const officePoster = officeRecord<Poster>();

/** Both of the calls above, for the local server: they have the same path, and differ in the `typeId`. */
export const anyOfficeRecord = officeRecord<Poster | { content: string }>();
