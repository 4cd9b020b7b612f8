import * as v from 'valibot';
import { answer } from '../../base/answer';
import { mallPageOf } from '../../base/paging';
import { mallPoints } from '../../base/payments';
import { id, paging } from '../../base/shapes';
import { pointsLog } from '@/resources/mall/people/pointsLog';

/** The log of the user's points in the mall. `type` 2: points spent, any other: points received. */
answer(pointsLog, v.object({ type: id(), page: paging.page }), ({ asked: { type, page }, user }) => {
  const { list, pagination } = mallPageOf(mallPoints.entriesByDirection(user.id, type === 2 ? 'out' : 'in'), {
    page,
  });
  return {
    // The log names all amounts `cents`, also those in points.
    list: list.map(({ id, reason, cents: points, at }) => ({
      id,
      desc: reason,
      integral: Math.abs(points),
      created_at: at,
    })),
    pagination,
  };
});
