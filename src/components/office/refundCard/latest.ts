import type { RefundStep } from '@/resources/office/refund';

/** The step that was tapped last, on any card. A question may take a while to load: only the latest tap counts. */
export const latestStep: { refund?: number; step?: RefundStep } = {};
