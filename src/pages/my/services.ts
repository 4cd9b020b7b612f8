import type { ServiceEntry } from '@/components/account/myService/myService.vue';

export interface Service extends ServiceEntry {
  /** A page; "callus" calls us and "none" shows the temporary code. */
  servicePage: string;
  /** The one identity that may open it. */
  showIdentity?: string;
}

const service = (
  id: number,
  serviceName: string,
  picture: string,
  servicePage: string,
  showIdentity?: string,
): Service => ({
  ...{ id, serviceName, servicePage, showIdentity },
  ...{ serviceIcon: `/pages/my/image/${picture}.png`, width: 52, height: 52 },
});

const relation = '/pages/owner/relation-owner/relation-owner';

export const serviceListFour = {
  title: '我的功能',
  data: [
    service(0, '关联房东', 'landlor', `${relation}?type=lanlor`, '租户'),
    service(1, '关联业主', 'relation', `${relation}?type=relationOwner`, '成员'),
    service(4, '联系我们', 'callus', 'callus'),
    service(5, '意见反馈', 'reback', '/pages/advice/advice'),
    service(6, '回收员', 'recycler', '/pages/recycler-about/recycle-index/recycle-index'),
    service(7, '站点管理', 'station', '/pages/recycle-bin/site-management/site-management'),
    service(8, '购物车', 'cart', 'pages/cart/cart'),
    service(9, '临时码', 'code', 'none'),
  ],
};
