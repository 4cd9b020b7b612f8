/*
 * Gives the storefront tests a freshly registered buyer, and helpers that act for this buyer by
 * direct requests instead of through the pages. `newBuyer` logs in, saves an address and only then
 * opens the wanted route; the functions it returns share the buyer's token and one list of orders
 * made. That list is fed by answers the page receives and by `order` itself.
 */
import type { Page } from '@playwright/test';
import { open, openAs, register, tap, toast } from '../app';
import { inFull } from '../inFull';
import type { StorefrontOrder } from '@/resources/storefront/order';

export const sheet = (page: Page, name: string) => page.getByRole('dialog', { name });

/** Registers a user with an address, which can be the default; `ask` sends requests for this user. */
export async function newBuyer(page: Page, route: string, byDefault = true) {
  const { uuid: token } = await openAs(page, await register(page));
  const ask = async (path: string, data: object) =>
    (await (await page.request.post(path, { headers: { token }, data: inFull(path, data) })).json()).data;
  await ask('/recycle/addAddress', {
    userName: '周小满',
    phone: '13900000009',
    address: '滨江花园',
    detailed: '滨江花园 1号楼101室',
    longitude: '116.39',
    latitude: '39.9',
    key: `door ${token}`,
  });
  // The user is new, so the first address is the one just saved.
  const [{ id: addressId }] = await ask('/recycle/address', {});
  if (byDefault) await ask('/recycle/tolerant', { id: addressId });
  await open(page, route);

  // Takes the first hit of a search, so the title must be distinctive; without a hit, reading its
  // `id` or `inventory` throws.
  const find = async (title: string) =>
    (await ask('/pointGoods/getGood', { title, page: 1, size: 1 })).list[0] as {
      id: number;
      inventory: number;
    };
  const stock = async (title: string) => (await find(title)).inventory;

  const made: { id: number }[] = [];
  // Collects orders from answers that reach this page. An order whose answer was aborted stays
  // unknown here, and so does one placed in another page.
  page.on('response', async (answer) => {
    if (answer.url().includes('/pointOrder/addOrders')) made.push(...((await answer.json()).data ?? []));
  });
  // Asks the server anew for each known order, so the states are current and not those from the
  // time of ordering.
  const orders = async () =>
    (await Promise.all(made.map(({ id }) => ask('/pointOrder/getOrderh', { id })))).flatMap(
      ({ list }): StorefrontOrder[] => list,
    );
  /** Orders one piece of each of these goods by requests. */
  async function order(titles: string[], couponId: number | '' = '') {
    const skuIdMap: Record<string, number> = {};
    for (const title of titles) {
      const { skuEntityList } = await ask('/pointGoods/getGoodOne', { id: (await find(title)).id });
      // Picks the first variant that has stock left, one piece of it.
      skuIdMap[skuEntityList.find(({ count }: { count: number }) => count).id] = 1;
    }
    const entry = { addressId, couponId, shopUser: 1, shopId: 1, remark: '', cart: false, skuIdMap };
    made.push(...(await ask('/pointOrder/addOrders', [entry])));
  }
  /** Orders and pays. Answers the order's id and the payment's number. */
  async function buy(titles: string[], couponId?: number) {
    // `order` appends to `made`, so the last entry read below is this purchase. Other orders
    // mustn't be placed at the same time.
    await order(titles, couponId);
    const { id } = made.at(-1)!;
    // The answer is a query string: from `a=1&out_trade_no=77` this takes `77`.
    const no = new URLSearchParams(await ask('/pay/zfbMallPay', { orderIds: [id] })).get('out_trade_no');
    await ask('/local/provider/pay', { no, provider: 'alipay' });
    return { id, no };
  }
  return { ask, stock, orders, order, buy };
}

/** Adds goods to the cart, and answers their price. */
export async function addToCart(page: Page, values: string[] = []) {
  await tap(page, '加入购物车');
  const specs = sheet(page, '选择规格');
  for (const value of values) await specs.getByRole('button', { name: value }).click();
  // Read after the specs are chosen and before the sheet is confirmed. The currency sign is cut
  // off, so ¥12.80 becomes 12.8.
  const price = Number((await specs.locator('.price b').textContent())!.slice(1));
  await specs.getByRole('button', { name: '确定' }).click();
  await toast(page, '已加入购物车');
  return price;
}
