import type { Component } from 'vue';

const parts = import.meta.glob<{ default: Component }>('./*/Order*.vue');

/** What a sale shows in the details of its orders: how they come, and a card below that. Both are given the order. */
export async function orderParts(sale: string) {
  const fetch = async (place: string) => (await parts[`./${sale}/${place}.vue`]?.())?.default;
  const [delivery, card] = await Promise.all([fetch('OrderDelivery'), fetch('OrderCard')]);
  return { delivery, card };
}
