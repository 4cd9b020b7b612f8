import { api } from '@/core/api';
import { accepted, JSON_BODY, request, type Answer } from '@/core/request';

/** A residential community near the phone. */
export interface Community {
  id: number;
  housingName: string;
  address: string;
  latitude: number;
  longitude: number;
  distance?: string;
}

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

/** "350.00m", "2.50km" */
function distanceText({ value, unit = '' }: { value?: unknown; unit?: string }) {
  if (typeof value !== 'number' || Number.isNaN(value)) return;
  return value > 1 ? value.toFixed(2) + unit : `${(value * 1000).toFixed(2)}m`;
}

export function toCommunity({ id, housingName, address, geo }: HousingRow): Community {
  const { x, y } = geo.content.point;
  const distance = distanceText(geo.distance ?? {});
  return { id: Number(id), housingName, address, latitude: y, longitude: x, distance };
}

export async function nearbyCommunities(longitude: number | '', latitude: number | '') {
  const answer = await request<Answer<HousingRow[] | null>>({
    url: api.inserOpinion.housing,
    data: { longitude, latitude },
    header: JSON_BODY,
  });
  return (accepted(answer) ?? []).map(toCommunity);
}
