/** What many want at the same moment is done in its turn: the mall hands out a ticket, and tells by it what came of it. */
export interface Ticket {
  queueId: number;
  token: string;
}

/** Its turn hasn't come. */
export interface Queued {
  retry: 1;
}
