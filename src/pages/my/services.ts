import type { ServiceEntry } from '@/components/account/myService/myService.vue';
import Calendar from '~icons/ph/calendar-check-duotone';
import Cart from '~icons/ph/shopping-cart-duotone';
import Chat from '~icons/ph/chat-circle-dots-duotone';
import Family from '~icons/ph/users-three-duotone';
import House from '~icons/ph/house-duotone';
import Password from '~icons/ph/password-duotone';
import PhoneCall from '~icons/ph/phone-call-duotone';
import Storefront from '~icons/ph/storefront-duotone';
import Truck from '~icons/ph/truck-duotone';
import { roles, type Role } from '@/resources/account/account';

// The entries under "我的功能" on the user's own page.

/**
 * The action of an entry; without one, a tap opens its page. "call" calls the operator, and "code" shows a
 * temporary code (临时码) that identifies the resident. "recycler" and "stations" open the page only for recyclers and
 * for users with a station: all others get the application form.
 */
type ServiceAction = 'call' | 'code' | 'recycler' | 'stations';

export interface Service extends ServiceEntry {
  servicePage?: string;
  does?: ServiceAction;
  /** The only role that may open the entry; all others see a message. */
  only?: Role;
}

/** Finds the person whose household the user wants to join: with `type` "lanlor" the landlord, otherwise the owner. */
const relation = 'pages/owner/relation-owner/relation-owner';
const [green, orange] = ['#0fa35c', '#f08a00'];

export const myServices = {
  title: '我的功能',
  // `width` and `height` are the size of the icons, in layout units.
  data: (
    [
      {
        serviceName: '关联房东',
        serviceIcon: House,
        only: roles.tenant,
        servicePage: `${relation}?type=lanlor`,
      },
      {
        serviceName: '关联业主',
        serviceIcon: Family,
        only: roles.member,
        servicePage: `${relation}?type=relationOwner`,
      },
      { serviceName: '联系我们', serviceIcon: PhoneCall, colour: green, does: 'call' },
      { serviceName: '意见反馈', serviceIcon: Chat, colour: orange, servicePage: 'pages/advice/advice' },
      {
        serviceName: '活动报名',
        serviceIcon: Calendar,
        colour: green,
        servicePage: 'pages/activity/attend/attend',
      },
      { serviceName: '购物车', serviceIcon: Cart, colour: orange, servicePage: 'pages/cart/cart' },
      { serviceName: '临时码', serviceIcon: Password, does: 'code' },
      {
        serviceName: '回收员',
        serviceIcon: Truck,
        colour: green,
        does: 'recycler',
        servicePage: 'pages/recycler-about/recycle-index/recycle-index',
      },
      {
        serviceName: '站点管理',
        serviceIcon: Storefront,
        does: 'stations',
        servicePage: 'pages/recycle-bin/site-management/site-management',
      },
    ] satisfies Service[]
  ).map((service): Service => ({ width: 52, height: 52, ...service })),
};
