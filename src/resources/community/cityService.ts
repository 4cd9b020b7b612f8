import { own, type PageAsked } from '../base/call';

/** A place or service near by that people may want to visit. */
export interface CityService {
  id: number;
  headline: string;
  address: string;
  images: string;
  latitude: number | string;
  longitude: number | string;
  /** Rich text; only a single one has it. */
  article?: string;
}

export const cityServices = own<PageAsked, { list: CityService[] }>('/city/getCity', { sends: 'form' });

/** All that is shown of them anywhere. */
export const firstServices = { page: 1, size: 5 };

export const cityService = own<{ id: string }, CityService>('/city/getdetails', {
  gone: '内容不存在',
  sends: 'form',
});
