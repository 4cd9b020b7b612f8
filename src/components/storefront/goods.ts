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
  type StorefrontGoods,
  type Property,
  type Sku,
  type SpecGroup,
} from '@/resources/storefront/goods';
import { findShopGoods } from '@/resources/storefront/pointsGoods';
import type { Purchase } from '@/resources/storefront/order';
import type { Group, Variant } from '@/resources/base/specs';

/** Opens the page of goods, which shows the fields from the list until the details have loaded. */
export const openGoods = (goods: Pick<ListedGoods, 'id' | 'payWay'> & Partial<ListedGoods>) =>
  openPage(...pageOf(goods), { record: goods });

/** The address of the page of goods: those that cost points have a page of their own. */
const pageOf = ({ id, payWay }: Pick<ListedGoods, 'id' | 'payWay'>): [string, { goodsId: number }] => [
  `pages/shop/${costsPoints({ payWay }) ? 'integral-product/integral-product' : 'shop-product-detail/shop-product-detail'}`,
  { goodsId: id },
];

/** Opens the page on which the user confirms and pays a purchase. */
export const openOrderConfirmation = (record: Purchase) =>
  openPage('pages/shop/order/shop-order-confirmation', {}, { record });

/**
 * Loads the goods of a page for this way to pay: "1" with money, "2" with points. Answers null if they are no longer
 * sold; after other failures the user can try again.
 */
export function useGoods(id: string, payWay: StorefrontGoods['payWay']) {
  const page = usePage();
  return useData(async () => {
    try {
      const details = await ask(goodsDetails, { id });
      // If a server doesn't say whether the goods cost money or points, the page's own way to pay applies.
      const goods = { ...details, payWay: details.payWay || payWay, unit: details.unit ?? '' };
      // An old link may have opened the page for the other way to pay. It isn't replaced while another page covers it.
      if (costsPoints(goods) !== costsPoints({ payWay }) && page.shown)
        await replacePage(page, ...pageOf(goods));
      return goods;
    } catch (error) {
      // `forGood`: another try can't succeed, as the goods are no longer sold.
      if (error instanceof Refused && error.forGood) return null;
      throw error;
    }
  });
}

/** Loads goods of the older points shop (`pages/shop/integral-mall`); null if they no longer exist. */
export const useShopGoods = (uuid: string) =>
  useData(async () => (uuid && (await ask(findShopGoods, { uuid, limit: 1 }))[0]) || null);

/**
 * The options of goods, such as colours and sizes (`groups`), and their available combinations (`variants`), for the
 * widget in which the user chooses them. The server sends JSON texts: the groups in `other`, and the options of a
 * combination in its `properties`.
 */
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
      (goods()?.skuEntityList ?? []).map((sku) => ({
        of: sku,
        stock: sku.count,
        specs: Object.fromEntries(
          (readValue<Property[]>(sku.properties) ?? []).map(({ name, value }) => [name, value]),
        ),
      })),
    ),
  };
}
