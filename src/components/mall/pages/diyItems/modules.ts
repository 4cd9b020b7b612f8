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
 * The widget for a kind of part. `toProps` turns the part's settings into the widget's props; without it they are the
 * props.
 */
export interface Module<Kind extends ModuleKind = ModuleKind> {
  widget: Component;
  /** Loads the code that the widget needs. */
  load?: () => Promise<unknown>;
  toProps?: (data: Modules[Kind], kind: Kind) => object;
}

/** A widget whose code is loaded once a template uses it. */
export const lazyModule = (load: () => Promise<{ default: Component }>) => ({
  widget: lazyWidget(load),
  load,
});

/** Widgets can't have a number as their `style`: it is passed as `styleNum`. */
const styled = <T extends { style?: number }>({ style: styleNum, ...data }: T) => ({ ...data, styleNum });

const goods = { widget: Goods, toProps: (data: object, id: string) => ({ temp: { id, data } }) };
/** The sales whose goods are in a part named by the sale's sign. Other sales have a strip. */
const salesWithOwnPart = [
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
const strip = {
  ...lazyModule(() => import('@/components/mall/pages/appDiyMGoodsList/appDiyMGoodsList.vue')),
  toProps: (mData: object, sign: string) => ({ mData, sign }),
};

/** The parts that every page of the mall can have, by their kind. A page may add its own. */
export const modules: { [Kind in ModuleKind]?: Module<Kind> } = {
  search: { widget: AppSearchFor, toProps: (value) => ({ value }) },
  nav: { widget: AppNavigationTwoIcon },
  banner: { widget: Banner, toProps: styled },
  'image-text': { widget: ImageText, load: fetchCleaner },
  rubik: { widget: AppImageAd, toProps: styled },
  link: { widget: AppAssociatedLink, toProps: styled },
  goods,
  'mch-goods': goods,
  ...Object.fromEntries(salesWithOwnPart.map((sign) => [sign, goods])),
  ...Object.fromEntries(Object.keys(saleStrips).map((kind) => [kind, strip])),
  coupon: { widget: AppExclusiveCoupon, toProps: styled },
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
    // Its settings are written in snake_case.
    toProps: (data) =>
      Object.fromEntries(
        Object.entries(data).map(([name, value]) => [
          name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase()),
          value,
        ]),
      ),
  },
};

/** A part of the kind "module" holds the parts of another page: they take its place. */
const insertModules = (all: DiyItem[]): DiyItem[] =>
  all.flatMap((item) => (item.id === 'module' ? insertModules(item.data?.list ?? []) : item));

/** The widgets for the parts of a page, with their props. Unknown kinds of parts are left out. */
export function partsOf(items: DiyItem[], more: Record<string, Module> = {}) {
  const all = { ...modules, ...more } as Record<string, Module | undefined>;
  // A part with default settings may come without `data`.
  return insertModules(items).flatMap(({ id, data = {} as never }, at) => {
    const module = all[id];
    return module ? { at, module, props: module.toProps?.(data, id) ?? data } : [];
  });
}
