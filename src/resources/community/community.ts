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
  /** "350m" or "2.5km"; missing if the phone's position is unknown. */
  distance?: string;
}

/** A community's address and name, as forms show them. */
export const placeText = ({ address, housingName }: Community) => address + housingName;

/** A community as the own server answers it. */
export interface HousingRow {
  id: number | string;
  housingName: string;
  address: string;
  geo: {
    /** `x` is the longitude, `y` the latitude. */
    content: { point: { x: number; y: number } };
    /** In kilometres (`unit` "km"); without a `value` if the phone's position is unknown. */
    distance?: { value?: number; unit: string };
  };
}

export function toCommunity({ id, housingName, address, geo }: HousingRow): Community {
  const { x, y } = geo.content.point;
  const kilometres = geo.distance?.value;
  const distance = Number.isFinite(kilometres) ? distanceText(kilometres! * 1000) : undefined;
  return { id: idFrom(id), housingName, address, latitude: y, longitude: x, distance };
}

/**
 * Answers the communities near the phone, nearest first. If the phone's position is unknown, '' is sent for it, and the
 * server answers all communities of the town.
 */
export const communitiesNear = own<{ longitude: number | ''; latitude: number | '' }, HousingRow[] | null>(
  '/housing/getHousing',
);
