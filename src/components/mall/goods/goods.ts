import { useData } from '@/core/data';
import { listen } from '@/core/events';
import { usePage } from '@/core/ownPage';
import { toAddress } from '@/core/routes';
import type { GoodsDetail } from '@/resources/mall/goods/goods';

/** The goods that pages have shown since the app's start, by the page's address. */
const shownGoods = new Map<string, GoodsDetail>();
listen('loggedOut', () => shownGoods.clear());

/**
 * The goods of a page. If the user opens them again, they show at once and are reloaded in the background; `load` is
 * told so (`isThere`).
 */
export function useGoods<T extends GoodsDetail>(load: (isThere: boolean) => Promise<T>) {
  const { route, query, shown } = usePage();
  const address = toAddress(route, query);
  const ask = () => load(shownGoods.has(address));
  // Send the request while the page is still being drawn.
  let firstRequest = shown ? ask() : undefined;
  firstRequest?.catch(() => {});
  const goods = useData(async () => {
    const request = firstRequest ?? ask();
    firstRequest = undefined;
    const data = { ...(await request) };
    data.page_url ||= address.replace('#', '');
    shownGoods.set(address, data);
    return data;
  });
  const data = shownGoods.get(address) as T | undefined;
  if (data) Object.assign(goods, { data, state: 'ready' });
  return goods;
}
