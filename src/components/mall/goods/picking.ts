import { reactive, watch } from 'vue';
import { refuse } from '@/core/actions';
import { stack } from '@/core/pages';
import { ask } from '@/core/request';
import { overlaysAllowed } from '@/core/start';
import {
  totalStock,
  goodsAttr,
  minQuantity,
  mayBuy,
  NOT_ALLOWED_TO_BUY,
  whyCannotBuy,
  type GoodsToPick,
  type MallGoods,
} from '@/resources/mall/goods/goods';
import { requireLogin } from '@/session/required';
import { store } from '@/store';

/**
 * The goods for which the user has tapped "buy" on a card in a list. The frame of the page in front shows the picker
 * for them, in which the user chooses kind and number.
 */
export const picking = reactive({
  /** Whether the picker is open. */
  show: false,
  goods: undefined as GoodsToPick | undefined,
  /** Names the server calls that order the goods, if not the usual ones: "mch" for a merchant's goods. */
  calls: undefined as string | undefined,
});
// The picker belongs to the page that was in front when it opened: another page doesn't show it.
watch(
  () => stack.top,
  () => (picking.goods = undefined),
  { flush: 'sync' },
);

/** Whether a user may buy certain goods is known only after the login: until then all goods look available. */
export const buyableForVisitors = <T extends Pick<MallGoods, 'buy_goods_auth'>>(goods: T): T =>
  store.user.hasLogin ? goods : { ...goods, buy_goods_auth: true };

/**
 * Ends the action if the user may not buy these goods. A visitor is asked to log in first, as the right depends on the
 * account.
 */
export function requireBuyingRight(goods: Pick<MallGoods, 'buy_goods_auth'>) {
  if (mayBuy(goods)) return;
  // Ends the action for visitors.
  requireLogin();
  refuse(NOT_ALLOWED_TO_BUY);
}

/** Counts the taps on cards: only the latest one opens the picker. */
let taps = 0;
/** Opens the picker for the goods of a card. `calls` is the same as in `picking`. */
export async function pickGoods(card: MallGoods, calls?: string) {
  const { id, mch_id = 0 } = card;
  const page = stack.top;
  const tap = ++taps;
  const goods = { ...card, ...(await ask(goodsAttr, { id, mch_id })) };
  requireBuyingRight(goods);
  // The picker stays closed if not even the minimum can be bought.
  const reason = whyCannotBuy(goods, { stock: totalStock(goods) }, minQuantity(goods));
  if (reason) refuse(reason);
  // The user may have left the page, or tapped another card.
  if (page !== stack.top || tap !== taps) return;
  // While the app is starting, pages mount no sheets. The user waits for this one: allow sheets from now on.
  overlaysAllowed.value = true;
  Object.assign(picking, { show: true, goods, calls });
}
