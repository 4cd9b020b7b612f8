import { defineStore } from 'pinia';
import type { Place } from '@/core/pages';
import type { PaymentMethods } from '@/resources/base/payment';

/** The mall payment that waits for the person; one at a time. */
export const usePayment = defineStore('payment', {
  state: () => ({
    showPayment: false,
    payData: null as PaymentMethods | null,
    payType: null as string | null,
    id: '' as number | string,
    /** The key of the page that asks for it: it is paid there, whatever a link has opened over it. */
    page: undefined as string | undefined,
    /** The orders that it pays for, where they can be found. */
    orders: undefined as Promise<number[] | undefined> | undefined,
    /** What its person has tapped in a list. */
    subject: undefined as string | undefined,
    /** Where whoever has paid reads what comes of it. */
    result: undefined as Place | undefined,
    resolve: (() => {}) as (paid: { errMsg: string }) => void,
    reject: (() => {}) as (reason: unknown) => void,
    /** The balance asks for the pay password, over the methods. */
    printPassword: false,
  }),
});
