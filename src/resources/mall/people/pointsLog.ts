import { mall } from '../../base/call';

/** Points of the mall that have come or gone. */
export interface PointsChange {
  id: number;
  desc: string;
  integral: number;
  created_at: string;
}

/** What the log is split into, by the number that is asked for. */
export const pointsSides = [
  { id: 1, name: '收入' },
  { id: 2, name: '支出' },
];

export const pointsLog = mall<
  { type: number; page: number },
  { list: PointsChange[]; pagination: { page_count: number } }
>('integral_mall.log', { method: 'GET' });
