import { named } from '@/components/mall/diyItems/modules';
import type { UserBlocks } from '@/resources/mall/userCenter';

/** What draws the blocks that only the user center has, fetched when a list names them. */
export const personModules: Record<keyof UserBlocks, ReturnType<typeof named>> = {
  user: named(() => import('@/components/mall/appUser/appUser.vue')),
  foot: named(() => import('@/components/mall/appFoot/appFoot.vue')),
  account: named(() => import('@/components/mall/appAccount/appAccount.vue')),
  order: named(() => import('@/components/mall/appOrder/appOrder.vue')),
  menu: named(() => import('@/components/mall/appMenu/appMenu.vue')),
  svip: named(() => import('@/components/mall/appSvip/appSvip.vue')),
};
