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

export interface StationPrice {
  classify: string;
  img: string;
  price: number | string;
}
