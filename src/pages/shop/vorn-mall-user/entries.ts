import type { ServiceEntry } from '@/components/account/myService/myService.vue';
import Arrow from '~icons/ph/arrow-u-up-left-duotone';
import Comment from '~icons/ph/chat-text-duotone';
import Footprints from '~icons/ph/footprints-duotone';
import Gift from '~icons/ph/gift-duotone';
import Heart from '~icons/ph/heart-duotone';
import Headset from '~icons/ph/headset-duotone';
import Package from '~icons/ph/package-duotone';
import Pin from '~icons/ph/map-pin-duotone';
import Ticket from '~icons/ph/ticket-duotone';
import Truck from '~icons/ph/truck-duotone';
import Wallet from '~icons/ph/wallet-duotone';

/** A button on the user's own page in the storefront. */
export interface Entry extends ServiceEntry {
  /** The page that the button opens. */
  itemPath: string;
}

const [green, orange] = ['#0fa35c', '#f08a00'];
/** `colour` is that of the icon, by default the app's own. */
const entry = (
  serviceName: string,
  serviceIcon: ServiceEntry['serviceIcon'],
  itemPath: string,
  colour?: string,
): Entry => ({ serviceName, serviceIcon, itemPath, colour });
/** The page of the user's orders in the app's own shop (`shop` 0); `state` is the position of a tab there. */
const ordersInTab = (state: number) => `pages/shop/order/order?shop=0&state=${state}`;

/** The buttons below "我的订单": the user's orders by their state. */
export const orderList = [
  entry('待付款', Wallet, ordersInTab(1), orange),
  entry('待发货', Package, ordersInTab(2)),
  entry('待收货', Truck, ordersInTab(3), green),
  entry('售后/退款', Arrow, 'pages/shop/order/refund-order', orange),
];

/** The buttons below "我的服务". */
export const serviceList = [
  entry('优惠券', Ticket, 'pages/shop/user-coupon/user-coupon', orange),
  entry('领券中心', Gift, 'pages/shop/shop-coupon/shop-coupon', orange),
  entry('我的足迹', Footprints, 'pages/shop/user-trace/user-trace'),
  entry('我的收藏', Heart, 'pages/shop/shop-collection/shop-collection', orange),
  entry('收货地址', Pin, 'pages/shop/address-list/address-list'),
  entry('我的评价', Comment, 'pages/shop/user-comment/user-comment', green),
  // "kf" is the customer service.
  entry('在线客服', Headset, 'pages/web-view/web-view?type=kf'),
];
