import { mall } from '../../base/call';

/** A prize to try the made-up sale with, which takes it as `prize_id`. Local servers only. */
export const samplePrize = mall<void, { prize_id: number }>('workshop.prize');
