import { own } from '../base/call';
import { distanceText } from '../base/distance';
import { idFrom } from '../base/id';

/** A residential community near the phone. */
export interface Community {
  id: number;
  housingName: string;
  address: string;
  latitude: number;
  longitude: number;
  distance?: string;
}

/** As forms name it. */
export const placeText = ({ address, housingName }: Community) => address + housingName;

/** As the own server answers it, nearest first. */
export interface HousingRow {
  id: number | string;
  housingName: string;
  address: string;
  geo: {
    content: { point: { x: number; y: number } };
    /** Without a value when the phone's position isn't known. */
    distance?: { value?: number; unit: string };
  };
}

export function toCommunity({ id, housingName, address, geo }: HousingRow): Community {
  const { x, y } = geo.content.point;
  const away = geo.distance?.value;
  const distance = Number.isFinite(away) ? distanceText(away! * 1000) : undefined;
  return { id: idFrom(id), housingName, address, latitude: y, longitude: x, distance };
}

/** The communities around a phone; of all of the town when it doesn't know where it is. */
export const communitiesNear = own<{ longitude: number | ''; latitude: number | '' }, HousingRow[] | null>(
  '/housing/getHousing',
);
