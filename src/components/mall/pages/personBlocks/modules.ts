import AppMenu from '@/components/mall/pages/appMenu/appMenu.vue';
import { lazyModule, type Module } from '@/components/mall/pages/diyItems/modules';
import type { MenuEntry, UserBlocks } from '@/resources/mall/pages/userCenter';

/**
 * The widgets for the blocks that only the user center has, by the kind of block. Except for the menu's, the code of a
 * widget is loaded once a page has such a block.
 */
export const personModules: Record<keyof UserBlocks, Module> = {
  user: lazyModule(() => import('@/components/mall/pages/appUser/appUser.vue')),
  foot: lazyModule(() => import('@/components/mall/pages/appFoot/appFoot.vue')),
  account: lazyModule(() => import('@/components/mall/pages/appAccount/appAccount.vue')),
  order: lazyModule(() => import('@/components/mall/pages/appOrder/appOrder.vue')),
  menu: { widget: AppMenu },
  svip: lazyModule(() => import('@/components/mall/plugins/vip_card/appSvip.vue')),
};

/**
 * Answers `personModules` for a page: each widget gets the settings of its block as `value`, and calls `onOpen` when
 * the user taps one of its entries. `without` lists kinds of blocks to leave out.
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
