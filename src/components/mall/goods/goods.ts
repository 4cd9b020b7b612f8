import { useData } from '@/core/data';
import { listen } from '@/core/events';
import { usePage } from '@/core/ownPage';
import { toAddress } from '@/core/routes';
import type { GoodsDetail } from '@/resources/mall/goods/goods';

/** The goods that the user has seen since the app's start, by the address of their page. */
const seenGoods = new Map<string, GoodsDetail>();
// Their prices are those of the user who was logged in.
listen('loggedOut', () => seenGoods.clear());

/**
 * Loads the goods for their page. If the user has seen them before, they show at once, and are reloaded in the
 * background. `load` sends the request; its `isThere` tells that the page shows goods from an earlier visit.
 */
export function useGoods<T extends GoodsDetail>(load: (isThere: boolean) => Promise<T>) {
  const { route, query, shown } = usePage();
  const address = toAddress(route, query);
  const request = () => load(seenGoods.has(address));
  // Sends the request while the page is still being drawn; `useData` takes the answer, or the error. A page that is
  // still hidden loads the goods once it shows.
  let firstRequest = shown ? request() : undefined;
  firstRequest?.catch(() => {});
  const goods = useData(async () => {
    const answer = firstRequest ?? request();
    firstRequest = undefined;
    const data = { ...(await answer) };
    // Some servers leave out the address of the goods' page, which links to share need.
    data.page_url ||= address.replace('#', '');
    seenGoods.set(address, data);
    return data;
  });
  const seen = seenGoods.get(address) as T | undefined;
  if (seen) Object.assign(goods, { data: seen, state: 'ready' });
  return goods;
}
