import { own } from './call';

/** Whether what was sent with this key has arrived, after its answer was lost. */
export const sentBefore = own<{ key: string }, boolean>('/sent');
