import { toRaw } from 'vue';

/** What servers have written, by the records that were read from it. */
const written = new WeakMap<object, object>();
export const keepAsTold = (record: object, told: object) => void written.set(record, told);

/** A record in its server's own writing, for a call that hands it back: an id "0055" isn't 55 everywhere. */
export const asTold = <T extends object>(record: T): T => ({ ...record, ...written.get(toRaw(record)) });
