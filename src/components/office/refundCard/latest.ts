import type { RefundStep } from '@/resources/office/refund';

/** The step that was tapped last, on whichever card: the way to a question may take a while, and the later tap counts. */
export const latest: { refund?: number; step?: RefundStep } = {};
