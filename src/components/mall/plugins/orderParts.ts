import type { Component } from 'vue';

const parts = import.meta.glob<{ default: Component }>(['./*/Order*.vue', '../community/Order*.vue']);

/**
 * Loads a widget from the sale's folder beside this file. Only the neighbours' group buy has its folder elsewhere:
 * `components/mall/community`. Undefined if the sale has no such widget.
 */
const loadPart = async (sale: string, widgetName: string) =>
  (await (parts[`./${sale}/${widgetName}.vue`] ?? parts[`../${sale}/${widgetName}.vue`])?.())?.default;

/**
 * The widget that replaces address, store and remark at the checkout, for sales that know them already. The widget gets
 * the shop with its prices (`shop`), and the user's choices for this shop (`entry`).
 */
export const orderPlace = (sale: string) => loadPart(sale, 'OrderPlace');

/** A sale's own widgets for the details of its orders: the delivery, and a card below it. Both get the order. */
export async function orderParts(sale: string) {
  const [delivery, card] = await Promise.all([loadPart(sale, 'OrderDelivery'), loadPart(sale, 'OrderCard')]);
  return { delivery, card };
}
