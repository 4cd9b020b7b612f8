import * as v from 'valibot';
import { storesServedBy } from '../orders/clerks';
import { answer, Refusal } from '../../base/answer';
import { run } from '../../base/database';
import { id } from '../../base/shapes';
import { chooseCounterStore, type Place } from '@/resources/mall/counter/counterPay';

/**
 * The store where a clerk takes payments now (`store`), and those to choose from (`choice`). `stores` are all stores of
 * the clerk. If there are several, the clerk has to choose one first, and `store` is missing until then. The chosen one
 * comes first in `stores`, and has `isHere`.
 */
export function storeChoiceOf(stores: ReturnType<typeof storesServedBy>): Place {
  const [first, ...others] = stores.map(({ id, name }) => ({ id, name }));
  if (!others.length) return { store: first, choice: [] };
  return {
    store: stores[0]!.isHere ? first : undefined,
    // The order doesn't depend on which store is chosen.
    choice: [first!, ...others].sort((one, other) => one.id - other.id),
  };
}

// The clerk chooses the store where they are working now. `mall_stands` has this store for each clerk.
answer(chooseCounterStore, v.object({ store_id: id() }), ({ asked: { store_id }, user }) => {
  if (!storesServedBy(user).some((store) => store.id === store_id))
    throw new Refusal('您没有该门店的收款权限', 403);
  run('REPLACE INTO mall_stands (account, store) VALUES (?, ?)', user.id, store_id);
});
