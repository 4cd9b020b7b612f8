import type { Component } from 'vue';
import Bank from '~icons/ph/bank-duotone';
import Camera from '~icons/ph/camera-duotone';
import Gift from '~icons/ph/gift-duotone';
import GraduationCap from '~icons/ph/graduation-cap-duotone';
import Password from '~icons/ph/password-duotone';
import QrCode from '~icons/ph/qr-code-duotone';
import Scan from '~icons/ph/scan-duotone';
import Storefront from '~icons/ph/storefront-duotone';
import Book from '~icons/fluent-emoji-flat/open-book';
import House from '~icons/fluent-emoji-flat/house-with-garden';
import Party from '~icons/fluent-emoji-flat/party-popper';
import Trophy from '~icons/fluent-emoji-flat/trophy';

// The entries of the home tab: a grid of services, and below it sections with larger cards.

/** A tile of the service grid. */
export interface Service {
  serviceName: string;
  serviceIcon: Component;
  /** The icon's colour; by default the app's own. */
  colour?: string;
  /** The page that a tap opens, and its parameters. */
  servicePage?: string;
  query?: Record<string, string>;
  /** The action of a service without a page. */
  does?: 'scan' | 'temporaryCode';
  /** Shows a code that identifies the resident: only available while the back office has enabled such codes. */
  ofCodes?: boolean;
  /** Available without a login. */
  forAll?: boolean;
}

const [green, orange] = ['#0fa35c', '#f08a00'];

export const servicesList: Service[] = [
  { serviceName: '扫一扫', serviceIcon: Scan, does: 'scan' },
  {
    serviceName: '二维码',
    serviceIcon: QrCode,
    servicePage: 'pages/owner/qrcode/qrcode',
    ofCodes: true,
  },
  {
    serviceName: 'AI识别',
    serviceIcon: Camera,
    colour: green,
    servicePage: 'pages/garbage/recognition/recognition',
  },
  { serviceName: '临时码', serviceIcon: Password, does: 'temporaryCode', ofCodes: true },
  {
    serviceName: '政务服务',
    serviceIcon: Bank,
    colour: orange,
    forAll: true,
    servicePage: 'pages/web-view/web-view',
    // The portal for government services.
    query: { type: 'zw' },
  },
  {
    serviceName: '积分兑换',
    serviceIcon: Gift,
    colour: orange,
    servicePage: 'plugins/integral_mall/index/index',
  },
  {
    serviceName: '知识竞赛',
    serviceIcon: GraduationCap,
    colour: green,
    servicePage: 'pages/knowledge/index/index',
  },
  { serviceName: '周边服务', serviceIcon: Storefront, colour: orange, servicePage: 'pages/cats/cats' },
];

/** A large card that opens a page. */
export interface Card {
  title: string;
  caption: string;
  /** The label of the link at the card's foot. */
  action: string;
  page: string;
  picture: Component;
  /** The card's colour; by default the app's own. */
  tone?: 'amber' | 'green' | 'violet';
}

/** A heading with cards below it. */
interface Section {
  title: string;
  caption: string;
  /** The page that the link beside the heading opens. */
  all: string;
  /** The text of that link; "查看全部" by default. */
  link?: string;
  cards: Card[];
}

export const community: Section[] = [
  {
    title: '精选推荐',
    caption: '美丽社区活动',
    all: 'pages/forum/index/index',
    link: '邻里帖子',
    cards: [
      {
        title: '邻里活动',
        caption: '社区排名',
        action: '去查看',
        page: 'pages/owner/ranking/ranking',
        picture: Trophy,
        tone: 'amber',
      },
      {
        title: '便民服务',
        caption: '美好社区 你我共筑',
        action: '去查看',
        page: 'pages/topic/list',
        picture: House,
        tone: 'green',
      },
    ],
  },
  {
    title: '社区服务',
    caption: '居民们的福利专区',
    all: 'subpack/Peripheral-services/Peripheral-services',
    cards: [
      {
        title: '社区课堂',
        caption: '热门课程都在这里',
        action: '去看看',
        page: 'pages/activity/index/index',
        picture: Book,
      },
      {
        title: '创建活动',
        caption: '属于你的专属福利',
        action: '去创建',
        page: 'pages/activity/create-activity/create-activity',
        picture: Party,
        tone: 'violet',
      },
    ],
  },
];
