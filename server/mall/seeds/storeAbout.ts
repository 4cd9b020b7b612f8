import type { AboutLook } from '@/resources/mall/pages/merchant';

/** The usual look of the page about a merchant's shop; sizes are in `rpx`. */
const defaultLook: AboutLook = {
  // The background: the picture `bg_pic` with `has_bg` 1, else a colour.
  bg_color: '#ffe6c0',
  has_bg: 0,
  bg_pic: '',
  bg_style: 'top', // a short arch at the top; 'all': the whole page
  basic_style: 1, // 2: always a short arch
  shop_logo_size: 144,
  shop_logo_radius: 32,
  // The card with the texts about the shop.
  card_top: 196,
  card_left_right: 32,
  card_radius: 32,
  info_title_color: '#6b7080',
  info_title_font: 28,
  info_content_color: '#222227',
  info_content_font: 28,
  // The button to contact the shop.
  customer_top: 40,
  customer_left_right: 32,
  customer_height: 88,
};

/** What each merchant has changed, by the shop's id. */
const looks: Record<number, Partial<AboutLook>> = {
  1: { has_bg: 1, bg_pic: '/images/mall/shops/grain-arch.png', shop_logo_radius: 72 },
  // Without `has_bg` the colour would only fill the arch.
  2: { bg_color: '#ffe3ec', bg_style: 'all', has_bg: 1 },
  3: { has_bg: 1, bg_pic: '/images/mall/shops/orchard-arch.png' },
};
export const aboutLookOf = (shop: number): AboutLook => ({ ...defaultLook, ...looks[shop] });
