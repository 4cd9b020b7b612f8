import type { Component } from 'vue';
import Banner from './Banner.vue';
import Goods from './Goods.vue';
import ImageText from './ImageText.vue';
import AppAssociatedLink from '@/components/mall/pages/appAssociatedLink/appAssociatedLink.vue';
import AppExclusiveCoupon from '@/components/mall/people/appExclusiveCoupon/appExclusiveCoupon.vue';
import AppImageAd from '@/components/mall/pages/appImageAd/appImageAd.vue';
import AppNavigationTwoIcon from '@/components/mall/pages/appNavigationTwoIcon/appNavigationTwoIcon.vue';
import { fetchCleaner } from '@/components/base/appRichText/cleaner';
import AppSearchFor from '@/components/base/appSearchFor/appSearchFor.vue';
import AppShop from '@/components/mall/pages/appShop/appShop.vue';
import AppSpecialTopicList from '@/components/mall/pages/appSpecialTopicList/appSpecialTopicList.vue';
import AppVipCard from '@/components/mall/plugins/vip_card/appVipCard.vue';
import { lazyWidget } from '@/core/actions';
import { saleStrips } from '@/resources/mall/sale';
import type { DiyItem, ModuleKind, Modules } from '@/resources/mall/pages/template';

/**
 * Pages that the mall's operator has configured consist of parts, such as a banner or a list of goods. This is the
 * widget for one kind of part.
 */
export interface Module<Kind extends ModuleKind = ModuleKind> {
  widget: Component;
  /** Loads the code that the widget needs. Pages call this first, and draw their parts once all code has arrived. */
  load?: () => Promise<unknown>;
  /** Converts the settings of a part to the widget's props. Without this, the settings are passed as they are. */
  toProps?: (data: Modules[Kind], kind: Kind) => object;
}

/** A widget whose code isn't part of the app's start: `load`, or the first template that uses it, loads the code. */
export const lazyModule = (load: () => Promise<{ default: Component }>) => ({
  widget: lazyWidget(load),
  load,
});

/** Renames the setting `style`, a number: Vue would take a prop of that name for CSS. */
const renameStyle = <T extends { style?: number }>({ style: styleNum, ...data }: T) => ({
  ...data,
  styleNum,
});

/** Ordinary goods, and those of some sales. */
const goods = { widget: Goods, toProps: (data: object, id: string) => ({ temp: { id, data } }) };
/** The sales whose goods are shown like ordinary ones. The kind of such a part is the name (`sign`) of the sale. */
const salesLikeGoods = [
  'advance',
  'bargain',
  'booking',
  'composition',
  'exchange',
  'gift',
  'lottery',
  'pick',
  'pintuan',
  'step',
  'wholesale',
];
/** The goods of the sales in `saleStrips`: a strip with the sale's title and a countdown. */
const strip = {
  ...lazyModule(() => import('@/components/mall/pages/appDiyMGoodsList/appDiyMGoodsList.vue')),
  toProps: (mData: object, sign: string) => ({ mData, sign }),
};

/** The parts that every page of the mall can have, by their kind (see `Modules`). A page may add its own. */
export const modules: { [Kind in ModuleKind]?: Module<Kind> } = {
  search: { widget: AppSearchFor, toProps: (value) => ({ value }) },
  nav: { widget: AppNavigationTwoIcon },
  banner: { widget: Banner, toProps: renameStyle },
  // `fetchCleaner` loads the code that removes forbidden HTML from the text.
  'image-text': { widget: ImageText, load: fetchCleaner },
  rubik: { widget: AppImageAd, toProps: renameStyle },
  link: { widget: AppAssociatedLink, toProps: renameStyle },
  goods,
  'mch-goods': goods,
  ...Object.fromEntries(salesLikeGoods.map((sign) => [sign, goods])),
  ...Object.fromEntries(Object.keys(saleStrips).map((kind) => [kind, strip])),
  coupon: { widget: AppExclusiveCoupon, toProps: renameStyle },
  topic: { widget: AppSpecialTopicList },
  store: { widget: AppShop },
  mch: lazyModule(() => import('@/components/mall/pages/appGoodsShop/appGoodsShop.vue')),
  map: lazyModule(() => import('./Place.vue')),
  'vip-card': { widget: AppVipCard },
  ad: lazyModule(() => import('@/components/mall/pages/appAd/appAd.vue')),
  'popup-ad': lazyModule(() => import('@/components/mall/pages/appPopupAd/appPopupAd.vue')),
  notice: {
    ...lazyModule(() => import('@/components/base/uAnnouncement/uAnnouncement.vue')),
    toProps: ({ background: bgColor, ...data }) => ({ ...data, bgColor }),
  },
  video: lazyModule(() => import('@/components/mall/pages/appVideo/appVideo.vue')),
  empty: lazyModule(() => import('./Empty.vue')),
  customer: {
    ...lazyModule(() => import('@/components/mall/pages/appCustomer/appCustomer.vue')),
    // Its settings have names like `copy_title`, and the widget's props names like `copyTitle`.
    toProps: (data) =>
      Object.fromEntries(
        Object.entries(data).map(([name, value]) => [
          name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase()),
          value,
        ]),
      ),
  },
};

/**
 * Replaces each part of the kind "module" by the parts that it holds, which are those of another page. The kind has no
 * widget, and nothing to do with the type `Module`.
 */
const insertNestedParts = (all: DiyItem[]): DiyItem[] =>
  all.flatMap((item) => (item.id === 'module' ? insertNestedParts(item.data?.list ?? []) : item));

/**
 * The widgets for the parts of a page, with their props, and with `index` as their key in templates. `more` has widgets
 * for kinds that only this page knows. Parts of unknown kinds are left out.
 */
export function partsOf(items: DiyItem[], more: Record<string, Module> = {}) {
  const all = { ...modules, ...more } as Record<string, Module | undefined>;
  // A part with default settings may come without `data`.
  return insertNestedParts(items).flatMap(({ id, data = {} as never }, index) => {
    const module = all[id];
    return module ? { index, module, props: module.toProps?.(data, id) ?? data } : [];
  });
}
