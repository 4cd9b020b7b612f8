import type { AboutLook } from '@/resources/mall/pages/merchant';

/** The usual look of the page about a merchant's shop; sizes are in `rpx`. */
const defaultLook: AboutLook = {
  // The background: a colour, and with `has_bg` 1 the picture `bg_pic` on it, if there is one.
  bg_color: '#ffe6c0',
  has_bg: 0,
  bg_pic: '',
  // 'top': the background is a short arch at the top. 'all': it fills the whole page, but only with `has_bg` 1.
  bg_style: 'top',
  basic_style: 1, // with 2 the background is an arch, whatever `bg_style` says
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
  // This shop has a colour without a picture. `has_bg` is needed all the same, so that the colour fills the whole page.
  2: { bg_color: '#ffe3ec', bg_style: 'all', has_bg: 1 },
  3: { has_bg: 1, bg_pic: '/images/mall/shops/orchard-arch.png' },
};
export const aboutLookOf = (shop: number): AboutLook => ({ ...defaultLook, ...looks[shop] });
