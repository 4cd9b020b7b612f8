import { own } from '../base/call';

/** A company that wants to run the service where it is. */
export interface Enquiry {
  firmName: string;
  userName: string;
  phone: string;
  province: string;
  city: string;
}

/** How long each of it can be. */
export const most = { firmName: 200, userName: 40, phone: 20, province: 40, city: 40 };

export const sendEnquiry = own<Enquiry>('/investment/insertInvestment', { once: true });

export const OPINION_LENGTH = 200;

/** What somebody thinks of the app. */
export const sendOpinion = own<{ opinion: string }>('/opinion/inserOpinion', { once: true });
