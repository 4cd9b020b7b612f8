import { own, type PageAsked } from '../base/call';

/** A place or service near by that is worth a visit. */
export interface CityService {
  id: number;
  headline: string;
  address: string;
  /** The path of the picture. */
  images: string;
  latitude: number | string;
  longitude: number | string;
  /** Rich text; lists leave it out. */
  article?: string;
}

export const cityServices = own<PageAsked, { list: CityService[] }>('/city/getCity', { sends: 'form' });

/** The request for the first five; the app shows no more of them. */
export const firstServices = { page: 1, size: 5 };

export const cityService = own<{ id: string }, CityService>('/city/getdetails', {
  gone: '内容不存在',
  sends: 'form',
});
