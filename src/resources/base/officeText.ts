import { own } from './call';

const officeRecord = <Told>() => own<{ typeId: number | string }, Told>('/other/selectHash');

/** A text that the back office keeps, by what it is about: 1 is for those who book a pickup. */
export const officeText = officeRecord<{ content: string }>();

/** The poster on which companies leave their enquiries; its places and heights are in px. */
export interface Poster {
  img: string;
  /** Under the button that sends the enquiry. */
  button: string;
  height: number | string;
  formHeight: number | string;
  phone: string;
  phoneHeight: number | string;
}

export const INVESTMENT = '招商';
export const officePoster = officeRecord<Poster>();

export const anyOfficeRecord = officeRecord<Poster | { content: string }>();
