import { api } from '@/core/api';
import { JSON_BODY, request, type Answer } from '@/core/request';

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
  openDay: string;
  closeDay: string;
  openTime: string;
  closeTime: string;
  recycleClassifyPriceEntities: StationPrice[];
  /** Metres from the phone that asked. */
  distance?: number;
}

/** A category that is taken, and what a kilogram of it brings in yuan; 0 stands for a price by agreement. */
export interface StationPrice {
  classify: string;
  img: string;
  price: number | string;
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

export type BusinessHours = Pick<Station, 'openDay' | 'closeDay' | 'openTime' | 'closeTime'>;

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

/** What has been typed or sent as a price, in yuan; nothing at all is 0, and NaN is no price. */
export function yuanOf(price: unknown) {
  const yuan = Number(price ?? 0);
  return yuan >= 0 && yuan < Infinity ? yuan : NaN;
}

interface Spot {
  longitude: number | string;
  latitude: number | string;
}

/** Stations around a phone; without its position they come without distances. */
export async function stationsNear({ longitude, latitude }: Spot, { quiet = false } = {}) {
  const url = `${api.recycle.getStation}?longitude=${longitude}&latitude=${latitude}`;
  return (await request<Answer<Station[]>>({ url, header: JSON_BODY, quiet })).data;
}

export const findStations = async (recycleName: string) => {
  const { data } = await request<Answer<{ list: Station[] }>>({
    ...{ url: api.recycle.recycleBin, data: { recycleName }, header: JSON_BODY },
  });
  return data.list;
};

export async function stationDetails(id: string) {
  const url = `${api.recycle.getStaDet}?id=${encodeURIComponent(id)}`;
  const [station] = (await request<Answer<Station[]>>({ url, header: JSON_BODY })).data;
  if (!station) throw '站点不存在';
  return station;
}

/** The stations of whoever is logged in. */
export const myStations = async () =>
  (await request<Answer<Station[]>>({ url: api.recycle.getRecycleBin, header: JSON_BODY })).data;

/** The first of those that are no farther than any other. */
export const nearest = (stations: Station[]) =>
  stations.reduce<Station | undefined>(
    (found, station) => (found && !(station.distance! < found.distance!) ? found : station),
    undefined,
  );

/** What a kilogram of each category brings today. */
export const todayPrices = async () =>
  (await request<Answer<StationPrice[]>>({ url: api.recycle.todayPrice, header: JSON_BODY, quiet: true }))
    .data;

const send = (url: string, data: unknown) => request({ url, data, header: JSON_BODY });

export const applyForStation = (form: StationForm) => send(api.recycle.addStation, form);

/** Changes what is given and leaves the rest. */
export const changeStation = (id: number, changes: Partial<BusinessHours & Pick<Station, 'state'>>) =>
  send(api.recycle.updateSite, { id, ...changes });

/** What a station pays for the categories it takes. */
export async function pricesAt(recyclebinId: number) {
  const asked = { url: api.recycle.getToday, data: { recyclebinId }, header: JSON_BODY };
  return (await request<Answer<{ list: StationPrice[] }>>(asked)).data.list;
}

export const savePrices = (prices: StationPrice[]) => send(api.recycle.upToday, prices);

/** Every category that a station may take. */
export const stationCategories = async () =>
  (await request<Answer<StationCategory[]>>({ url: api.recycle.siteClassify, header: JSON_BODY })).data;

const newPrice = (recyclebinId: number, category: StationCategory) => [
  { ...category, price: '0', recyclebinId },
];
export const takeCategory = (station: number, category: StationCategory) =>
  send(api.recycle.addToday, newPrice(station, category));
export const dropCategory = (station: number, category: StationCategory) =>
  send(api.recycle.delToday, newPrice(station, category));
