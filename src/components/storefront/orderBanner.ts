import type { Banner } from '@/components/frame/statusFrame/statusFrame.vue';
import type { Tone } from '@/resources/base/status';

/**
 * The banner's picture, which shows where the goods are. Closed orders, and refused or cancelled refunds, have other
 * tones: their banner is grey, with the picture "ended".
 */
const scenes: Partial<Record<Tone, string>> = { waiting: 'at-shop', moving: 'on-way', done: 'done' };

/** The banner of an order, or of a refund. */
export const orderBanner = (text: string, tone: Tone, note?: string): Banner => ({
  text,
  note,
  picture: `order/${scenes[tone] ?? 'ended'}`,
  ended: !scenes[tone],
});
