import { defineStore } from 'pinia';
import type { PageToOpen } from '@/core/pages';
import type { PaymentMethods } from '@/resources/base/payment';

/** The mall's open payment, for which the user has to choose a method. There is only one at a time. */
export const usePayment = defineStore('payment', {
  state: () => ({
    showPayment: false,
    /** The amount and the methods; null until they are loaded. */
    payData: null as PaymentMethods | null,
    /** The `key` of the method that the user has chosen, such as "balance". */
    payType: null as string | null,
    /** The id of the payment order, which isn't that of the goods' order. */
    id: '' as number | string,
    /** The key of the page that asks for the payment: the payment methods show on that page only. */
    page: undefined as string | undefined,
    /** The ids of the orders to pay, if they can be found. */
    orders: undefined as Promise<number[] | undefined> | undefined,
    /** Names the order that the user has tapped in a list. */
    subject: undefined as string | undefined,
    /** The page that shows the payment's result. */
    result: undefined as PageToOpen | undefined,
    /** `resolve` and `reject` end the promise of `pay`. `errMsg` is a message, also if the payment has succeeded. */
    resolve: (() => {}) as (paid: { errMsg: string }) => void,
    reject: (() => {}) as (reason: unknown) => void,
    /** The pay password for the balance is being asked for. */
    printPassword: false,
  }),
});
