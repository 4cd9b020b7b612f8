import AppMenu from '@/components/mall/pages/appMenu/appMenu.vue';
import { lazyModule, type Module } from '@/components/mall/pages/diyItems/modules';
import type { MenuEntry, UserBlocks } from '@/resources/mall/pages/userCenter';

/** The widgets for the blocks that only the user center has. Their code is loaded once a template uses them. */
export const personModules: Record<keyof UserBlocks, Module> = {
  user: lazyModule(() => import('@/components/mall/pages/appUser/appUser.vue')),
  foot: lazyModule(() => import('@/components/mall/pages/appFoot/appFoot.vue')),
  account: lazyModule(() => import('@/components/mall/pages/appAccount/appAccount.vue')),
  order: lazyModule(() => import('@/components/mall/pages/appOrder/appOrder.vue')),
  menu: { widget: AppMenu },
  svip: lazyModule(() => import('@/components/mall/plugins/vip_card/appSvip.vue')),
};

/**
 * These widgets with their props: a block's settings, and `onOpen` for taps on its entries. `without` lists blocks to
 * leave out.
 */
export const personBlocks = (onOpen: (entry: MenuEntry) => unknown, without: string[] = []) =>
  Object.fromEntries(
    Object.entries(personModules)
      .filter(([kind]) => !without.includes(kind))
      .map(([kind, module]): [string, Module] => [
        kind,
        { ...module, toProps: (value: object) => ({ value, onOpen }) },
      ]),
  );
