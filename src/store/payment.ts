import { defineStore } from 'pinia';
import type { PageToOpen } from '@/core/pages';
import type { PaymentMethods } from '@/resources/base/payment';

/** The mall's open payment, for which the user has to choose a method. There is only one at a time. */
export const usePayment = defineStore('payment', {
  state: () => ({
    showPayment: false,
    payData: null as PaymentMethods | null,
    payType: null as string | null,
    id: '' as number | string,
    /** The key of the page that asks for the payment: the payment methods show on that page only. */
    page: undefined as string | undefined,
    /** The ids of the orders to pay, if they can be found. */
    orders: undefined as Promise<number[] | undefined> | undefined,
    /** Names the order that the user has tapped in a list. */
    subject: undefined as string | undefined,
    /** The page that shows the payment's result. */
    result: undefined as PageToOpen | undefined,
    resolve: (() => {}) as (paid: { errMsg: string }) => void,
    reject: (() => {}) as (reason: unknown) => void,
    /** The pay password for the balance is being asked for. */
    printPassword: false,
  }),
});
