import type { AboutLook } from '@/resources/mall/pages/merchant';

const usual: AboutLook = {
  bg_color: '#ffe6c0',
  has_bg: 0,
  bg_pic: '',
  bg_style: 'top',
  basic_style: 1,
  shop_logo_size: 144,
  shop_logo_radius: 32,
  card_top: 196,
  card_left_right: 32,
  card_radius: 32,
  info_title_color: '#6b7080',
  info_title_font: 28,
  info_content_color: '#222227',
  info_content_font: 28,
  customer_top: 40,
  customer_left_right: 32,
  customer_height: 88,
};

/** The look that each merchant has chosen for the page about their shop. */
const looks: Record<number, Partial<AboutLook>> = {
  1: { has_bg: 1, bg_pic: '/images/mall/shops/grain-arch.png', shop_logo_radius: 72 },
  2: { bg_color: '#ffe3ec', bg_style: 'all', has_bg: 1 },
  3: { has_bg: 1, bg_pic: '/images/mall/shops/orchard-arch.png' },
};
export const aboutLookOf = (shop: number): AboutLook => ({ ...usual, ...looks[shop] });
