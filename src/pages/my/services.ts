import type { ServiceEntry } from '@/components/account/myService/myService.vue';
import { roles, type Role } from '@/resources/account/account';

/** What a tap on an entry does; without a word it opens its page. */
type Deed = 'call' | 'code' | 'recycler' | 'stations';

export interface Service extends ServiceEntry {
  servicePage: string;
  does?: Deed;
  /** The one role that may open it. */
  only?: Role;
}

const service = (
  id: number,
  serviceName: string,
  picture: string,
  servicePage: string,
  more: Pick<Service, 'does' | 'only'> = {},
): Service => ({
  ...{ id, serviceName, servicePage, ...more },
  ...{ serviceIcon: `/pages/my/image/${picture}.png`, width: 52, height: 52 },
});

const relation = 'pages/owner/relation-owner/relation-owner';

export const serviceListFour = {
  title: '我的功能',
  data: [
    service(0, '关联房东', 'landlor', `${relation}?type=lanlor`, { only: roles.tenant }),
    service(1, '关联业主', 'relation', `${relation}?type=relationOwner`, { only: roles.member }),
    service(4, '联系我们', 'callus', '', { does: 'call' }),
    service(5, '意见反馈', 'reback', 'pages/advice/advice'),
    service(6, '回收员', 'recycler', 'pages/recycler-about/recycle-index/recycle-index', {
      does: 'recycler',
    }),
    service(7, '站点管理', 'station', 'pages/recycle-bin/site-management/site-management', {
      does: 'stations',
    }),
    service(8, '购物车', 'cart', 'pages/cart/cart'),
    service(9, '临时码', 'code', '', { does: 'code' }),
  ],
};
