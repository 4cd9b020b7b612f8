import { toRaw } from 'vue';

/** The records as their servers sent them, by the normalized ones. */
const received = new WeakMap<object, object>();
export const keepReceived = (record: object, told: object) => void received.set(record, told);

/** A record as its server wrote it, for a call that sends it back: an id "0055" isn't 55 everywhere. */
export const asReceived = <T extends object>(record: T): T => ({ ...record, ...received.get(toRaw(record)) });
