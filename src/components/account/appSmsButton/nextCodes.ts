import { reactive } from 'vue';

/** When each number can be sent the next code, whichever page has asked for the last one. */
export const nextCodes = reactive(new Map<string, number>());
