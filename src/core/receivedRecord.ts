import { toRaw } from 'vue';

/**
 * Records as their servers have sent them. The key of each is the converted record that the app uses
 * (`core/normalizeAnswer.ts`).
 */
const received = new WeakMap<object, object>();
export const keepReceived = (record: object, original: object) => void received.set(record, original);

/**
 * A record with the values that its server has sent, for a call that sends the record back: the app converts the id
 * "0055" to 55, which the server may not know. Add changes to the result, as in `{ ...asReceived(house), ...change }`.
 */
export const asReceived = <T extends object>(record: T): T => ({ ...record, ...received.get(toRaw(record)) });
