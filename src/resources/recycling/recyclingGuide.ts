import { own } from '../base/call';

/** A question about recycling and its answer, as rich text. */
export interface GuideEntry {
  title: string;
  content: string;
}

export const recyclingGuide = own<void, GuideEntry[]>('/guide/getGuide', { sends: 'form' });
