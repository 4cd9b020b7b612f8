/*
 * Draws white icons on coloured circles for the ways to be paid, and an empty state with a
 * banknote in the middle, a tick at its right and a coin at its left.
 */
import { badge, colours, emptyState, type Drawing } from './compose';

const { white, green, action, orange, red } = colours;

/** The ways to be paid, and a request that has gone out. */
export const cashPictures: Record<string, Drawing> = {
  'static/image/cash/icon-auto': badge('lightning-fill', white, orange, 48),
  'static/image/cash/icon-wechat': badge('chat-circle-dots-fill', white, green, 48),
  'static/image/cash/icon-alipay': badge('wallet-fill', white, action, 48),
  'static/image/cash/icon-bank': badge('credit-card-fill', white, red, 48),
  'static/image/cash/icon-balance': badge('storefront-fill', white, '#6040C0', 48),
  'static/image/mall/cash/sent': emptyState(['yen-banknote', 'done', 'coin']),
};
