import { mall } from '../../base/call';

/**
 * Creates a prize in the sample sale of the workshop (`src/workshop`): the user can order one piece of any goods with
 * it. The order names the prize by `prize_id`. Only the local servers have this sale.
 */
export const samplePrize = mall<void, { prize_id: number }>('workshop.prize');
