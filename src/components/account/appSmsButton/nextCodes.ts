import { reactive } from 'vue';

/** The time from which each phone number can be sent the next code of the own server, on all pages. */
export const nextCodes = reactive(new Map<string, number>());
