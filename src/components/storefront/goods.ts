import { computed, type ComputedRef } from 'vue';
import { useData } from '@/core/data';
import { usePage } from '@/core/ownPage';
import { openPage, replacePage } from '@/core/pages';
import { ask, Refused } from '@/core/request';
import { readValue } from '@/resources/base/readValue';
import {
  costsPoints,
  goodsDetails,
  type GoodsDetails,
  type ListedGoods,
  type PointGoods,
  type Property,
  type Sku,
  type SpecGroup,
} from '@/resources/storefront/goods';
import { findShopGoods } from '@/resources/storefront/pointsGoods';
import type { Purchase } from '@/resources/storefront/order';
import type { Group, Variant } from '@/resources/base/specs';

/** Opens goods: those that cost points have a page of their own. It shows at once what is known of them. */
export const openGoods = (goods: Pick<ListedGoods, 'id' | 'payWay'> & Partial<ListedGoods>) =>
  openPage(...pageOf(goods), { record: goods });

const pageOf = ({ id, payWay }: Pick<ListedGoods, 'id' | 'payWay'>): [string, { goodsId: number }] => [
  `pages/shop/${costsPoints({ payWay }) ? 'integral-product/integral-product' : 'shop-product-detail/shop-product-detail'}`,
  { goodsId: id },
];

/** Leads to where a purchase is confirmed and paid. */
export const confirmPurchase = (record: Purchase) =>
  openPage('pages/shop/order/shop-order-confirmation', {}, { record });

/** Some goods; null once they are off the shelf. Any other failure can be tried again. */
export function useGoods(id: string, payWay: PointGoods['payWay']) {
  const page = usePage();
  return useData(async () => {
    try {
      const told = await ask(goodsDetails, { id });
      // Some servers don't say how they are paid: then this page is as good as the other.
      const goods = { ...told, payWay: told.payWay || payWay, unit: told.unit ?? '' };
      // An old link may lead to the page of the other kind.
      if (costsPoints(goods) !== costsPoints({ payWay }) && page.shown)
        await replacePage(page, ...pageOf(goods));
      return goods;
    } catch (error) {
      if (error instanceof Refused && error.forGood) return null;
      throw error;
    }
  });
}

/** Goods of the older points shop, or null once they are gone. */
export const useShopGoods = (uuid: string) =>
  useData(async () => (uuid && (await ask(findShopGoods, { uuid, limit: 1 }))[0]) || null);

/** What can be picked of some goods. */
export function useSpecs(goods: () => GoodsDetails | undefined): {
  groups: ComputedRef<Group[]>;
  variants: ComputedRef<Variant<Sku>[]>;
} {
  return {
    groups: computed(() =>
      (readValue<SpecGroup[]>(goods()?.other) ?? []).map(({ typename, typevalues }) => ({
        id: typename,
        name: typename,
        options: typevalues.map(({ name }) => ({ id: name, name })),
      })),
    ),
    variants: computed(() =>
      (goods()?.skuEntityList ?? []).map((of) => ({
        of,
        stock: of.count,
        specs: Object.fromEntries(
          (readValue<Property[]>(of.properties) ?? []).map(({ name, value }) => [name, value]),
        ),
      })),
    ),
  };
}
