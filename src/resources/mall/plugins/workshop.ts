import { mall } from '../../base/call';

/** Creates a prize for trying out the sample sale, which takes its id as `prize_id`. Local servers only. */
export const samplePrize = mall<void, { prize_id: number }>('workshop.prize');
