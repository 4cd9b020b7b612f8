/** Calls in high demand are queued: the mall answers a ticket, with which the app then asks for the result. */
export interface Ticket {
  queueId: number;
  token: string;
}

/** The answer while the call is still queued. */
export interface Queued {
  retry: 1;
}
