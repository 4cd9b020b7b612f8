import type { Component } from 'vue';

const parts = import.meta.glob<{ default: Component }>(['./*/Order*.vue', '../community/Order*.vue']);

/** Loads a sale's widget from its folder here, or that of the group buy from `community`. */
const loadPart = async (sale: string, place: string) =>
  (await (parts[`./${sale}/${place}.vue`] ?? parts[`../${sale}/${place}.vue`])?.())?.default;

/**
 * The widget that replaces address, store and remark at the checkout, for sales that know them already. It gets the
 * shop with its prices, and what the user has chosen for it.
 */
export const orderPlace = (sale: string) => loadPart(sale, 'OrderPlace');

/** A sale's own widgets for the details of its orders: the delivery, and a card below it. Both get the order. */
export async function orderParts(sale: string) {
  const [delivery, card] = await Promise.all([loadPart(sale, 'OrderDelivery'), loadPart(sale, 'OrderCard')]);
  return { delivery, card };
}
