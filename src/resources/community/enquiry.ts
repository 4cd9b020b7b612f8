import { own } from '../base/call';

/** The enquiry of a company that wants to run this service in its city. */
export interface Enquiry {
  firmName: string;
  userName: string;
  phone: string;
  province: string;
  city: string;
}

/** The maximum length of each field. */
export const MAX_LENGTHS = { firmName: 200, userName: 40, phone: 20, province: 40, city: 40 };

export const sendEnquiry = own<Enquiry>('/investment/insertInvestment', { once: true });

export const OPINION_LENGTH = 200;

/** Sends the user's feedback on the app. */
export const sendOpinion = own<{ opinion: string }>('/opinion/inserOpinion', { once: true });
