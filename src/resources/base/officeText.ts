import { own } from './call';

const officeRecord = <Told>() => own<{ typeId: number | string }, Told>('/other/selectHash');

/** A text that the back office keeps, by its subject: `typeId` 1 is the notice for users who book a pickup. */
export const officeText = officeRecord<{ content: string }>();

/** The poster above the form for companies' enquiries; its positions and heights are in px. */
export interface Poster {
  img: string;
  /** The picture under the form's submit button. */
  button: string;
  height: number | string;
  formHeight: number | string;
  phone: string;
  phoneHeight: number | string;
}

/** The `typeId` of that poster. */
export const INVESTMENT_POSTER = '招商';
export const officePoster = officeRecord<Poster>();

/** Both of the calls above, for the local server: they have the same path, and differ in the `typeId`. */
export const anyOfficeRecord = officeRecord<Poster | { content: string }>();
