import type { Component } from 'vue';

const parts = import.meta.glob<{ default: Component }>(['./*/Order*.vue', '../community/Order*.vue']);

/** A sale has its folder here, or a room of its own beside this one. */
const fetch = async (sale: string, place: string) =>
  (await (parts[`./${sale}/${place}.vue`] ?? parts[`../${sale}/${place}.vue`])?.())?.default;

/**
 * What stands on the checkout page in place of address, store and remark, where a sale knows them: it is given what the shop
 * answers, and what was wanted of it.
 */
export const orderPlace = (sale: string) => fetch(sale, 'OrderPlace');

/** What a sale shows in the details of its orders: how they come, and a card below that. Both are given the order. */
export async function orderParts(sale: string) {
  const [delivery, card] = await Promise.all([fetch(sale, 'OrderDelivery'), fetch(sale, 'OrderCard')]);
  return { delivery, card };
}
