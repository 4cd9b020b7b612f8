import { mall } from '../../base/call';

/** A change of the user's points in the mall. */
export interface PointsChange {
  id: number;
  /** The reason for the change. */
  desc: string;
  /** The number of points; positive for points spent, too. */
  integral: number;
  created_at: string;
}

/** The tabs of the log, points received and points spent; the `id` is sent as `type`. */
export const pointsSides = [
  { id: 1, name: '收入' },
  { id: 2, name: '支出' },
];

export const pointsLog = mall<
  { type: number; page: number },
  { list: PointsChange[]; pagination: { page_count: number } }
>('integral_mall.log', { method: 'GET' });
