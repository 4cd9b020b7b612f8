import { useData } from '@/core/data';
import { listen } from '@/core/events';
import { usePage } from '@/core/ownPage';
import { toAddress } from '@/core/routes';
import type { GoodsDetail } from '@/resources/mall/goods/goods';

/** What goods pages have shown since the app's start, by their address. */
const seen = new Map<string, GoodsDetail>();
listen('loggedOut', () => seen.clear());

/**
 * The goods of a page; those that somebody looks at again are there at once, and quietly renewed. `load` hears whether they
 * are there.
 */
export function useGoods<T extends GoodsDetail>(load: (isThere: boolean) => Promise<T>) {
  const { route, query, shown } = usePage();
  const address = toAddress(route, query);
  const ask = () => load(seen.has(address));
  // The question travels while the page is drawn.
  let first = shown ? ask() : undefined;
  first?.catch(() => {});
  const goods = useData(async () => {
    const asked = first ?? ask();
    first = undefined;
    const data = { ...(await asked) };
    data.page_url ||= address.replace('#', '');
    seen.set(address, data);
    return data;
  });
  const data = seen.get(address) as T | undefined;
  if (data) Object.assign(goods, { data, state: 'ready' });
  return goods;
}
