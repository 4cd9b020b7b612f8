import { reactive } from 'vue';

/**
 * For each phone number, the time from which the own server sends the next SMS code, as a timestamp. All pages share
 * these times: a number that has just got a code has to wait on the next page, too.
 */
export const nextCodes = reactive(new Map<string, number>());
