/** How far away something is: "350m", "2.5km" */
export const distanceText = (metres: number) =>
  Math.round(metres) < 1000 ? `${Math.round(metres)}m` : `${(metres / 1000).toFixed(1)}km`;

interface Position {
  latitude?: number | string;
  longitude?: number | string;
}
/** Somebody says where it is: without that a map would show the ocean. */
export const isPlaced = ({ latitude, longitude }: Position) => Boolean(Number(latitude) && Number(longitude));
