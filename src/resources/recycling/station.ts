import { own } from '../base/call';
import { dateText } from '../base/format';

/** A place that takes recyclables, run by its owner. */
export interface Station {
  id: number;
  recycleName: string;
  recycleUser: string;
  phone: string;
  userId: number;
  /** Name of the place on the map, and its address text. */
  address: string;
  detailedAddress: string;
  longitude: string;
  latitude: string;
  /** "1" open, "0" resting. */
  state: '0' | '1';
  /** Absent until the owner has said when it is open. */
  openDay?: string | null;
  closeDay?: string | null;
  openTime?: string | null;
  closeTime?: string | null;
  recycleClassifyPriceEntities?: StationPrice[] | null;
  /** Metres from the phone that asked. */
  distance?: number | null;
}

/** A category that is taken, and what a kilogram of it brings in yuan; 0 stands for a price by agreement. */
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

export const NAME_LENGTH = 7;
export const DAYS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'];

export const isOpen = ({ state }: Pick<Station, 'state'>) => state === '1';

/** The days of business as a station keeps them: a single one is "每周三" and "周三". */
export const businessDays = (first: string, last: string) => ({
  openDay: first === last ? `每${first}` : first,
  closeDay: last,
});

/** "周一至周五", or "每周三"; empty until the owner has said when. */
export function serviceDays({ openDay, closeDay }: Pick<Station, 'openDay' | 'closeDay'>) {
  if (!openDay || !closeDay) return '';
  return openDay.startsWith('每') ? openDay : `${openDay}至${closeDay}`;
}

/** A station changes its prices once a day; `last` is the day on which it did. */
export const canChangePrices = (last?: string) => last !== dateText(new Date());

/** More for a kilo is a slip of the finger. */
const MOST_YUAN = 10_000;

/** Up to which price a station counts in the average, where a kilo is `usually` worth that; 0 where nobody knows. */
export const mostCounted = (usually: number) => 10 * usually || MOST_YUAN;

/** What has been typed or sent as a price, in yuan; nothing at all is 0, and NaN is no price. */
export function yuanOf(price: unknown) {
  const yuan = Number(price ?? 0);
  const isWhole = Math.round(yuan * 100) / 100 === yuan;
  return isWhole && yuan >= 0 && yuan <= MOST_YUAN ? yuan : NaN;
}

/** The first of those that are no farther than any other. */
export const nearest = (stations: Station[]) =>
  stations.reduce<Station | undefined>(
    (found, station) => (found && !(station.distance! < found.distance!) ? found : station),
    undefined,
  );

/** Stations around a phone; without its position they come without distances. */
export const stationsNear = own<{ longitude: number | string; latitude: number | string }, Station[]>(
  '/recycle/recycleDistance?longitude=:longitude&latitude=:latitude',
);

export const findStations = own<{ recycleName: string }, { list: Station[] }>(
  '/recycle/getRecycleBinByName?page=1&size=100',
);

/** Nothing, or the one station with this id. */
export const stationDetails = own<{ id: string }, Station[]>('/recycle/getDetails?id=:id');

/** The stations of whoever is logged in. */
export const myStations = own<void, Station[]>('/recycle/getRecycleBin', { changes: false });

/** What a kilogram of each category brings today. */
export const todayPrices = own<void, StationPrice[]>('/recycleClassify/priceDay');

export const openStation = own<StationForm>('/recycle/addRecycleBin', { once: true });

/** Changes what is given and leaves the rest. */
export const changeStation = own<{ id: number } & Partial<BusinessHours & Pick<Station, 'state'>>>(
  '/recycle/updateRecycleBin',
);

/** What a station pays for the categories it takes; `changedToday`: the one change that a day has is made. */
export const pricesAt = own<{ recyclebinId: number }, { list: StationPrice[]; changedToday?: boolean }>(
  '/recycleClassify/getRecycleClassifyPrice?page=1&size=100',
);

/** Every category that a station may take. */
export const stationCategories = own<void, StationCategory[]>('/recycle/getRecycleClassifyByName');

/** A station's prices, each with the station's id: all of them change, or none. */
type StationPrices = (StationPrice & { price: number | string; recyclebinId: number })[];
export const savePrices = own<StationPrices>('/recycleClassify/updateRecycleClassifyPrice');
export const takeCategories = own<StationPrices>('/recycleClassify/addRecycleClassifyPrice');
export const dropCategories = own<StationPrices>('/recycleClassify/delRecycleClassifyPrice');
