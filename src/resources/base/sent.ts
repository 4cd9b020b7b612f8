import { own } from './call';

/** Whether what was sent with this key has arrived, after its answer was lost; nothing where a server can't say. */
export const sentBefore = own<{ key: string }, boolean | null>('/sent', {
  // A server that doesn't know it may say anything.
  accepts: (answer) => Object(answer).code === undefined,
});
