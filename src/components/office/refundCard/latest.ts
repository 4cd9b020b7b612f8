import type { RefundStep } from '@/resources/office/refund';

/**
 * The button that the office has tapped last, on the card of any refund request. A question may take a while to load,
 * and only opens if no other button was tapped meanwhile.
 */
export const latestStep: { refundId?: number; step?: RefundStep } = {};
