import { reactive, watch } from 'vue';
import { refuse } from '@/core/actions';
import { stack } from '@/core/pages';
import { ask } from '@/core/request';
import { overlaysAllowed } from '@/core/start';
import {
  allPieces,
  goodsAttr,
  leastOf,
  mayBuy,
  NO_RIGHT,
  whyNot,
  type GoodsToPick,
  type MallGoods,
} from '@/resources/mall/goods/goods';
import { requireLogin } from '@/session/required';
import { store } from '@/store';

/** The goods of a tapped card: the page in front has one picker for all its cards. */
export const picking = reactive({
  show: false,
  goods: undefined as GoodsToPick | undefined,
  calls: undefined as string | undefined,
});
watch(
  () => stack.top,
  () => (picking.goods = undefined),
  { flush: 'sync' },
);

/** What a visitor may buy shows only after the login: until then that is everything. */
export const asKnown = <T extends Pick<MallGoods, 'buy_goods_auth'>>(goods: T): T =>
  store.user.hasLogin ? goods : { ...goods, buy_goods_auth: true };

/** Ends an action with goods that this person may not buy. Who a visitor is shows only after the login. */
export function requireRight(goods: Pick<MallGoods, 'buy_goods_auth'>) {
  if (mayBuy(goods)) return;
  requireLogin();
  refuse(NO_RIGHT);
}

let taps = 0;
/** Lets somebody choose of a card's goods, and buy them, by `calls` of the list's own, or put them into the cart. */
export async function pickGoods(card: MallGoods, calls?: string) {
  const { id, mch_id = 0 } = card;
  const page = stack.top;
  const mine = ++taps;
  const goods = { ...card, ...(await ask(goodsAttr, { id, mch_id })) };
  requireRight(goods);
  const reason = whyNot(goods, { stock: allPieces(goods) }, leastOf(goods));
  if (reason) refuse(reason);
  // They may have gone on, or tapped another card.
  if (page !== stack.top || mine !== taps) return;
  overlaysAllowed.value = true;
  Object.assign(picking, { show: true, goods, calls });
}
