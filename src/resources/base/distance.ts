/** A distance: "350m", "2.5km" */
export const distanceText = (metres: number) =>
  Math.round(metres) < 1000 ? `${Math.round(metres)}m` : `${(metres / 1000).toFixed(1)}km`;

interface Position {
  latitude?: number | string;
  longitude?: number | string;
}
/** Whether a record has coordinates; servers send 0 for unknown ones. */
export const hasPosition = ({ latitude, longitude }: Position) =>
  Boolean(Number(latitude) && Number(longitude));
