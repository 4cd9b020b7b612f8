import type { ServiceEntry } from '@/components/account/myService/myService.vue';
import Arrow from '~icons/ph/arrow-u-up-left-duotone';
import Comment from '~icons/ph/chat-text-duotone';
import Footprints from '~icons/ph/footprints-duotone';
import Gift from '~icons/ph/gift-duotone';
import Headset from '~icons/ph/headset-duotone';
import Package from '~icons/ph/package-duotone';
import Pin from '~icons/ph/map-pin-duotone';
import Star from '~icons/ph/star-duotone';
import Ticket from '~icons/ph/ticket-duotone';
import Truck from '~icons/ph/truck-duotone';
import Wallet from '~icons/ph/wallet-duotone';

export interface Entry extends ServiceEntry {
  itemPath: string;
}

const [blue, green, orange] = ['#2860e8', '#0fa35c', '#f08a00'];
const entry = (
  serviceName: string,
  serviceIcon: ServiceEntry['serviceIcon'],
  colour: string,
  itemPath: string,
): Entry => ({ serviceName, serviceIcon, colour, itemPath });
const orders = 'pages/shop/order/order?shop=0&state=';

export const orderList = [
  entry('待付款', Wallet, orange!, `${orders}1`),
  entry('待发货', Package, blue!, `${orders}2`),
  entry('待收货', Truck, green!, `${orders}3`),
  entry('售后/退款', Arrow, orange!, 'pages/shop/order/refund-order'),
];

export const serviceList = [
  entry('优惠券', Ticket, orange!, 'pages/shop/user-coupon/user-coupon'),
  entry('领券中心', Gift, orange!, 'pages/shop/shop-coupon/shop-coupon'),
  entry('我的足迹', Footprints, blue!, 'pages/shop/user-trace/user-trace'),
  entry('我的收藏', Star, orange!, 'pages/shop/shop-collection/shop-collection'),
  entry('收货地址', Pin, blue!, 'pages/shop/address-list/address-list'),
  entry('我的评价', Comment, green!, 'pages/shop/user-comment/user-comment'),
  entry('在线客服', Headset, blue!, 'pages/web-view/web-view?type=kf'),
];
