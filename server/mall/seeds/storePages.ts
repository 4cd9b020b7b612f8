import { heading } from './mallPages';
import { chatCode } from '../pages/chatCode';
import type { Shelves } from '../pages/storePage';
import {
  barPages,
  type BarIcon,
  type StoreBar,
  type StoreProfile,
  type StoreHead,
} from '@/resources/mall/pages/storePage';
import type { DiyItem } from '@/resources/mall/pages/template';

/** The home page of a merchant's shop, as the merchant has put it together from parts. */
interface StorePage {
  /** The tab bar of all pages of the shop. */
  bar: StoreBar;
  /**
   * The parts of the page. `face` has the shop's name and contacts, `shelves` finds its goods. `best(10)` answers the
   * ten best-selling ones. `sorted('店长推荐')` answers tabs: first the best-selling goods, under this title, then the
   * goods of each category.
   */
  parts(shelves: Shelves, face: StoreProfile): DiyItem[];
}

const picture = (name: string) => `/images/mall/shops/${name}.png`;
const linkTo = (url: string) => ({ open_type: 'navigate', url });

/** Entries of the tab bar. Each page of a shop is called by the name of its icon. */
const barEntries = (...icons: BarIcon[]) => icons.map((icon) => ({ icon, ...barPages[icon] }));
const pageOf = (shop: number, icon: BarIcon) => `${barPages[icon].url}?mch_id=${shop}`;

/** The usual head of a page: a band with a picture, and a box with the shop's logo and name. Sizes are in `rpx`. */
const usualHead: StoreHead = {
  box_placed_style: 1, // the box overlaps the band; 2: it is in the band or below it, 3: a card of its own
  box_access_style: 'around', // the logo is beside the name; 'down': above it
  // The distances of the logo from the upper and the left edge of the box, and from the texts.
  basic_top: 28,
  basic_left: 32,
  basic_center: 24,
  logo_size: 120,
  title_size: 38,
  title_color: '#222227',
  // The text below the name: where the shop is.
  place_size: 26,
  place_color: '#6b7080',
  box_radius: 40,
  // The position of the buttons to follow and to contact the shop.
  gk_top: 278,
  gk_left: 504,
  has_bg: 1, // the band shows the picture `bg_pic`; 0: the colour `bg_color`
  service_type: 1, // the contact button opens a chat; 2: it calls the shop, 0: there is none
};
/** The look of a search field: `background` is around the field, `color` fills it. */
const searchLook = {
  background: '#ffffff',
  color: '#f4f6fa',
  textColor: '#6b7080',
  radius: 36,
  textPosition: 'left',
  borderStyle: '2', // without a line under the field
};
const searchOnColour = { ...searchLook, background: 'transparent', color: '#ffffff' };

/** The ids of the shops. */
const [GRAIN, FLOWERS, ORCHARD] = [1, 2, 3];

/** The home pages by the ids of the shops; all others have `firstPage`. */
export const storePages: Record<number, StorePage | undefined> = {
  [ORCHARD]: {
    bar: {
      bottom_background_color: '#ffffff',
      shadow: true,
      navs: barEntries('home', 'goods', 'categories', 'posts', 'about'),
    },
    parts: ({ sorted }, { wechat }) => [
      { id: 'mch-home', data: { ...usualHead, bg_pic: picture('orchard-band') } },
      { id: 'search', data: { ...searchLook, placeholder: '搜索商品' } },
      {
        id: 'banner',
        data: {
          height: 232,
          banners: [
            {
              title: '冬日果篮',
              pic_url: picture('orchard-baskets'),
              ...linkTo(pageOf(ORCHARD, 'categories')),
            },
            { title: '今早到店', pic_url: picture('orchard-morning'), ...linkTo(pageOf(ORCHARD, 'posts')) },
          ],
        },
      },
      // Two columns of goods, below rounded tabs for the categories.
      { id: 'goods', data: { listStyle: 2, catPosition: 'top', catStyle: 2, ...sorted('店长推荐') } },
      // With a text at the end of the page, the floating share button covers no cart button of the last goods.
      { id: 'image-text', data: { content: refundPromise } },
      ...(wechat
        ? [
            {
              // The QR code of the shop's chat. The app shows only `title` and `wechat`.
              id: 'customer' as const,
              data: {
                select_style: 2,
                title: '不知道挑哪个？',
                sub_title: '加店长微信，发照片给您看',
                two_title: '加微信',
                wechat: [{ qrcode: chatCode(wechat), name: wechat }],
              },
            },
          ]
        : []),
      // The user can drag the share button, and finds it there on the next visit (`is_float`), or close it (`is_open`).
      { id: 'mch-share', data: { is_float: 1, is_open: 1, share_right: 12, share_bottom: 260 } },
    ],
  },
  [GRAIN]: {
    bar: { navs: barEntries('home') },
    parts: ({ sorted }) => [
      {
        id: 'background',
        data: {
          backgroundColor: '#fbf5e6',
          backgroundPicUrl: picture('grain-ground'),
          backgroundWidth: 100,
          position: 8, // at the bottom, in the middle
          mode: 1, // not repeated
        },
      },
      {
        id: 'mch-home',
        data: {
          ...usualHead,
          box_placed_style: 3,
          gk_left: 480,
          service_type: 2,
          bg_pic: picture('grain-band'),
        },
      },
      {
        id: 'notice',
        data: { name: '公告', content: '自己带瓶子来打油，一斤便宜五毛钱。', background: '#8a5a1c' },
      },
      {
        id: 'nav',
        data: {
          columns: 4,
          navs: [
            ['全部商品', 'to-goods', pageOf(GRAIN, 'goods')] as const,
            ['按种类找', 'to-kinds', pageOf(GRAIN, 'categories')] as const,
            ['店家动态', 'to-posts', pageOf(GRAIN, 'posts')] as const,
            ['店在哪里', 'to-store', `/plugins/mch/summary/summary?mch_id=${GRAIN}`] as const,
          ].map(([name, icon, link_url]) => ({
            name,
            icon_url: picture(icon),
            link_url,
            open_type: 'navigate',
          })),
        },
      },
      heading('厨房里常备的'),
      { id: 'goods', data: { catPosition: 'left', ...sorted('都在买') } },
      heading('怎么焖一锅好饭'),
      { id: 'video', data: { url: '/images/mall/shops/rice.mp4', pic_url: '/images/mall/goods/rice.png' } },
      { id: 'image-text', data: { content: riceTips } },
    ],
  },
  [FLOWERS]: {
    bar: {
      bottom_background_color: '#1f4d3a',
      navs: barEntries('home', 'goods', 'categories', 'posts', 'about'),
    },
    parts: ({ best }) => [
      {
        id: 'mch-home',
        data: {
          ...usualHead,
          box_placed_style: 2,
          box_access_style: 'down',
          has_bg: 0,
          bg_color: '#2f6b50',
          basic_top: 20,
          basic_center: 20,
          gk_top: 330,
          gk_left: 588,
          service_type: 0,
        },
      },
      { id: 'search', data: { ...searchOnColour, placeholder: '找一束花' } },
      {
        id: 'rubik',
        data: {
          style: 1, // a single picture
          height: 400,
          list: [
            {
              name: '点一点，看看窗台上的花',
              pic_url: picture('flowers-window'),
              ...linkTo(pageOf(FLOWERS, 'goods')),
            },
          ],
          hotspot: [
            {
              // In percent of the picture.
              left: 4,
              top: 40,
              width: 28,
              height: 50,
              link: { open_type: 'navigate', value: pageOf(FLOWERS, 'categories') },
            },
          ],
        },
      },
      heading('好养的，都在这里', pageOf(FLOWERS, 'goods')),
      { id: 'goods', data: { listStyle: 2, ...best(10) } },
      { id: 'empty', data: { height: 8, background: 'transparent' } },
      // `is_float` 2: the user can drag the share button, but the next visit shows it here again.
      { id: 'mch-share', data: { is_float: 2, is_open: 1, share_right: 12, share_bottom: 260 } },
    ],
  },
};

/** The home page of a new shop. */
export const firstPage: StorePage = {
  bar: { navs: barEntries('home', 'goods', 'categories', 'about') },
  parts: ({ sorted }) => [
    { id: 'mch-home', data: { ...usualHead, service_type: 2, bg_pic: picture('new-band') } },
    { id: 'search', data: { ...searchLook, placeholder: '搜索商品' } },
    { id: 'goods', data: { listStyle: 2, catPosition: 'top', catStyle: 2, ...sorted('全部商品') } },
  ],
};

const refundPromise = `<h3>坏了的，我们赔</h3>
  <p>收到有坏的，拍张照片给店长，当天就退钱，不用寄回来。觉得不甜也一样，告诉我们是哪一箱。</p>`;

const riceTips = `<h3>新米少放水</h3>
  <p>当季的米自己就有水分，水面高出米一指节就够。淘两遍，泡二十分钟，煮好以后别急着开盖。</p>
  <h3>陈米加一勺油</h3>
  <p>放了半年的米，煮之前滴几滴花生油，饭粒又亮又散。</p>`;
