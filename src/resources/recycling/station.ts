import { own } from '../base/call';
import { dateText } from '../base/format';

/** A station that buys recyclables, run by its owner. */
export interface Station {
  id: number;
  /** The name of the station, and that of its owner. */
  recycleName: string;
  recycleUser: string;
  phone: string;
  /** The owner's id. */
  userId: number;
  /** The name of the place on the map. */
  address: string;
  /** The address of that place. */
  detailedAddress: string;
  longitude: string;
  latitude: string;
  /** "1" open, "0" closed for now. */
  state: '0' | '1';
  /** The first and the last opening day of the week, and the hours; missing until the owner has set them. */
  openDay?: string | null;
  closeDay?: string | null;
  openTime?: string | null;
  closeTime?: string | null;
  /** The categories that the station accepts, with their prices. */
  recycleClassifyPriceEntities?: StationPrice[] | null;
  /** The distance from the user's phone, in metres. */
  distance?: number | null;
}

/** A category that a station accepts, and the price per kilogram in yuan; 0 is a price by agreement. */
export interface StationPrice {
  classify: string;
  img: string;
  price?: number | string | null;
}

export type StationCategory = Pick<StationPrice, 'classify' | 'img'>;

export type StationForm = Pick<
  Station,
  | 'longitude'
  | 'latitude'
  | 'recycleUser'
  | 'recycleName'
  | 'detailedAddress'
  | 'phone'
  | 'address'
  | 'userId'
>;

export type BusinessHours = Record<'openDay' | 'closeDay' | 'openTime' | 'closeTime', string>;

/** The maximum length of a station's name. */
export const NAME_LENGTH = 7;
export const DAYS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'];

/** Whether the owner has opened the station; this doesn't depend on its opening hours. */
export const isOpen = ({ state }: Pick<Station, 'state'>) => state === '1';

/**
 * The opening days, from the `first` to the `last`, as a station stores them. A single day is stored as "每周三" and "周三".
 */
export const businessDays = (first: string, last: string) => ({
  openDay: first === last ? `每${first}` : first,
  closeDay: last,
});

/** "周一至周五", or "每周三"; empty until the owner has set the days. */
export function serviceDays({ openDay, closeDay }: Pick<Station, 'openDay' | 'closeDay'>) {
  if (!openDay || !closeDay) return '';
  return openDay.startsWith('每') ? openDay : `${openDay}至${closeDay}`;
}

/** Whether a station can change its prices: once a day. `last` is the day of the latest change. */
export const canChangePrices = (last?: string) => last !== dateText(new Date());

/** The maximum price per kilogram; a higher one must be a typing error. */
const MAX_PRICE_YUAN = 10_000;

/**
 * The highest price that counts in the average of all stations: ten times the category's usual price (`usualPrice`), so
 * that typing errors don't spoil the average. If the usual price is unknown (0), `MAX_PRICE_YUAN` is the limit.
 */
export const maxCountedPrice = (usualPrice: number) => 10 * usualPrice || MAX_PRICE_YUAN;

/** Reads a price in yuan that was typed or sent. A missing price is 0, an invalid one NaN. */
export function yuanOf(price: unknown) {
  const yuan = Number(price ?? 0);
  const hasWholeCents = Math.round(yuan * 100) / 100 === yuan;
  return hasWholeCents && yuan >= 0 && yuan <= MAX_PRICE_YUAN ? yuan : NaN;
}

/** The nearest station; the first of them if several are equally near, or their distances are unknown. */
export const nearestStation = (stations: Station[]) =>
  stations.reduce<Station | undefined>((nearest, station) => {
    if (!nearest) return station;
    // Never true if the distances are unknown.
    const isNearer = station.distance! < nearest.distance!;
    return isNearer ? station : nearest;
  }, undefined);

/** Stations near the phone; they have no distances if the phone's position is unknown. */
export const stationsNear = own<{ longitude: number | string; latitude: number | string }, Station[]>(
  '/recycle/recycleDistance?longitude=:longitude&latitude=:latitude',
);

/** Searches stations by a part of their name. */
export const findStations = own<{ recycleName: string }, { list: Station[] }>(
  '/recycle/getRecycleBinByName?page=1&size=100',
);

/** The station with this id in a list, which is empty if there is none. */
export const stationDetails = own<{ id: string }, Station[]>('/recycle/getDetails?id=:id');

/** The user's own stations. */
export const myStations = own<void, Station[]>('/recycle/getRecycleBin', { changes: false });

/** Today's average price per kilogram of each category. */
export const todayPrices = own<void, StationPrice[]>('/recycleClassify/priceDay');

/** Adds a station, which belongs to the user. */
export const addStation = own<StationForm>('/recycle/addRecycleBin', { once: true });

/** Changes the given fields of a station. */
export const changeStation = own<{ id: number } & Partial<BusinessHours & Pick<Station, 'state'>>>(
  '/recycle/updateRecycleBin',
);

/** A station's categories and prices; `changedToday`: the prices can't be changed again today. */
export const pricesAt = own<{ recyclebinId: number }, { list: StationPrice[]; changedToday?: boolean }>(
  '/recycleClassify/getRecycleClassifyPrice?page=1&size=100',
);

/** All categories that a station can accept. */
export const stationCategories = own<void, StationCategory[]>('/recycle/getRecycleClassifyByName');

/** Prices of a station, each with the station's id. Either all of them are saved, or none. */
type StationPrices = (StationPrice & { price: number | string; recyclebinId: number })[];
/** Changes the prices of categories that the station accepts already. */
export const savePrices = own<StationPrices>('/recycleClassify/updateRecycleClassifyPrice');
export const addCategories = own<StationPrices>('/recycleClassify/addRecycleClassifyPrice');
export const removeCategories = own<StationPrices>('/recycleClassify/delRecycleClassifyPrice');
