/*
 * Checks the layout arithmetic of a store's head, and what the entries of its tab bar fall back
 * to. The layout cases change a few fields of one common head, so each expected width follows from
 * its numbers and the row's changes.
 */
import { expect, test } from 'vitest';
import { buttonsLeft, barEntryLook, TWO_BUTTONS, textWidth, type StoreHead } from './storePage';

/**
 * Here the name spans 220 + 28 = 248 to 286, so buttons count as beside it if `gk_top` is between
 * 236 and 298, both excluded. At 278 they take 750 - 504 = 246, which leaves 750 - 24 - (32 + 24 +
 * 120 + 246) = 304.
 */
const head: StoreHead = {
  box_placed_style: 1,
  box_access_style: 'around',
  basic_top: 28,
  basic_left: 32,
  basic_center: 24,
  logo_size: 120,
  title_size: 38,
  title_color: '',
  place_size: 26,
  place_color: '',
  box_radius: 40,
  gk_top: 278,
  gk_left: 504,
  has_bg: 0,
  service_type: 0,
};
const down = { box_access_style: 'down' } as const;

test.each<[string, Partial<StoreHead>, number]>([
  ['on the box, beside the buttons', {}, 304],
  ['with the buttons at the upper end of the line', { gk_top: 236 }, 550],
  ['just below that', { gk_top: 237 }, 304],
  ['just above its lower end', { gk_top: 297 }, 304],
  ['with the buttons at that end', { gk_top: 298 }, 550],
  ['in the band, far above the buttons', { box_placed_style: 2 }, 550],
  ['in the band, beside them', { box_placed_style: 2, gk_top: 40 }, 304],
  ['on a card', { box_placed_style: 3 }, 280],
  ['below the picture, clear of the buttons', { ...down }, 726],
  ['below the picture, between buttons and as much room', { ...down, gk_top: 320, gk_left: 588 }, 402],
  ['below the band', { ...down, box_placed_style: 2, gk_top: 400, gk_left: 588 }, 402],
  ['below the picture on a card', { ...down, box_placed_style: 3, gk_top: 300, gk_left: 588 }, 378],
  ['with no room left', { gk_left: 0, logo_size: 750 }, 0],
  ['with less than none', { ...down, gk_top: 320, gk_left: 100 }, 0],
])('the width of the texts %s', (_, more, width) => {
  expect(textWidth({ ...head, ...more })).toBe(width);
});

test('buttons stay on their card, and cover neither name nor place', () => {
  // One button may begin at 588 at most, so 520 stays; two have to move to 750 - 32 - 214 = 504.
  const card = { ...head, box_placed_style: 3, gk_top: 290, gk_left: 520, title_size: 34 };
  expect(buttonsLeft(card)).toBe(520);
  expect(buttonsLeft(card, TWO_BUTTONS)).toBe(504);
  // The name ends at 282, and buttons at 300 are beyond its tolerance of 12; the place reaches
  // down to 320, so it has to leave them room.
  expect(textWidth({ ...card, gk_top: 300 }, 'name', TWO_BUTTONS)).toBe(526);
  expect(textWidth({ ...card, gk_top: 300 }, 'place', TWO_BUTTONS)).toBe(280);
});

// The page is found without the query of its URL. A URL outside `barPages` yields no icon, and a
// picture keeps the page's icon next to `pictures`.
test.each([
  [{ url: '/plugins/mch/cat/cat?mch_id=3' }, { name: '分类', icon: 'categories' }],
  [
    { url: '/plugins/mch/shop/shop', name: '店里' },
    { name: '店里', icon: 'home' },
  ],
  [
    { url: '/pages/cart/cart', name: '购物车' },
    { name: '购物车', icon: undefined },
  ],
  [
    {
      url: '/plugins/mch/cat/cat',
      text: '挑一挑',
      icon: 'https://shop.example/a.png',
      active_icon: '/b.png',
    },
    { name: '挑一挑', icon: 'categories', pictures: ['https://shop.example/a.png', '/b.png'] },
  ],
])('an entry of the tab bar without name or icon gets those of its page: %o', (entry, face) => {
  expect(barEntryLook(entry)).toEqual(face);
});
