/*
 * Measures whether texts stay readable when they are enlarged to 130%. Each test brings a page to
 * the front and hands it to `expectReadable`, which waits for its content and then runs
 * `findUnreadableTexts` in the browser until that returns an empty list. The measuring takes each
 * drawn line of text, compares it with the boxes around it, with pictures above it and with the
 * lines before it. It sees only what lies in the viewport, hence the great height, and relies on
 * the style that is added before each test.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, mallAs, open, openAs, openOfficeAs, people, register, top } from '../app';

/** Pages that open without goods. The cart and the checkout have a test of their own below. */
const routes = [
  'pages/index/index',
  'pages/recycle-index/recycle-index',
  'pages/mall-index/mall-index',
  'pages/goods/goods?id=1',
  'pages/mall-index/mall-index?page_id=2',
  'plugins/miaosha/advance/advance',
  'plugins/miaosha/goods/goods?id=1',
  'plugins/flash_sale/index/index',
  'plugins/flash_sale/goods/goods?id=5',
  'pages/order/index/index',
  'plugins/advance/index/index',
  'plugins/advance/detail/detail?id=4',
  'plugins/advance/order/order',
  'plugins/fxhb/detail/detail?user_activity_id=1',
  'plugins/integral_mall/index/index',
  'plugins/gift/index/index',
  'plugins/gift/share/share?pay_data=%7B"gift_id":200000000000001%7D',
  'plugins/gift/receive/receive?gift_id=200000000000004',
  'pages/my/my',
  'pages/owner/login/login',
  'pages/share/index/index',
  'pages/shop/vorn-mall-index/vorn-mall-index',
  'pages/shop/shop-product-detail/shop-product-detail?goodsId=1',
  'pages/owner/owner-member/owner-member',
];

/** Texts of the page in front that are cut off, extend beyond their box, or lie under a picture or another text. */
const findUnreadableTexts = (page: Page) =>
  top(page).evaluate((root) => {
    const faults: string[] = [];
    // Holds the lines found visible so far. Each new line is compared with these and added
    // afterwards, so a pair is checked once and no line meets itself.
    const lines: { node: Text; left: number; right: number; top: number; bottom: number }[] = [];
    const holds = (box: DOMRect, x: number, y: number) =>
      x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;

    const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const node = texts.currentNode as Text;
      const parent = node.parentElement!;
      // Also leaves out texts that take up space but are transparent or have `visibility: hidden`.
      const seen = parent.checkVisibility({ opacityProperty: true, visibilityProperty: true });
      if (!node.data.trim() || !seen || parent.closest('[inert], .leaflet-container')) continue;
      const fail = (fault: string) => faults.push(`${node.data.trim()}: ${fault}`);
      const range = document.createRange();
      range.selectNodeContents(node);

      // A text that wraps has one rectangle for each of its lines, and each is judged on its own.
      for (const { left, right, top, bottom, width } of range.getClientRects()) {
        if (width < 2) continue;
        // The letters are lower than the line's box.
        const [middle, half] = [(top + bottom) / 2, parseFloat(getComputedStyle(parent).fontSize) * 0.38];
        // With letters of 16 pixels in a line from 100 to 124, the middle is 112 and the half
        // 6.08, so the line counts from 105.92 to 118.08. The pixel taken off at each side absorbs
        // rounding.
        const line = { node, left: left + 1, right: right - 1, top: middle - half, bottom: middle + half };
        let [gone, boxed] = [false, false];
        // Goes from the innermost element outwards and stops before the root, or as soon as a box
        // hides the line completely.
        for (let around = parent; around !== root && !gone; around = around.parentElement!) {
          const style = getComputedStyle(around);
          // Such elements have no box that could bound the text: an inline one wraps along with
          // it, and `contents` draws none.
          if (/^(inline|contents)$/.test(style.display)) continue;
          const box = around.getBoundingClientRect();
          const wide = line.left < box.left - 1 || line.right > box.right + 1;
          const high = line.top < box.top - 1 || line.bottom > box.bottom + 1;
          // Text beyond the edge of a box that clips isn't visible at all, for example until the user scrolls.
          const clips = style.overflow !== 'visible' || style.contain.includes('paint');
          gone =
            clips &&
            (line.top >= box.bottom - 1 ||
              line.bottom <= box.top + 1 ||
              line.left >= box.right - 1 ||
              line.right <= box.left + 1);
          if (gone) break;
          // Dots show the user that a text goes on, so they excuse a cut at the side. They don't
          // excuse letters cut at the top or bottom.
          const dots = style.textOverflow === 'ellipsis' || style.webkitLineClamp !== 'none';
          const scrolls = (way: string) => /auto|scroll/.test(way);
          if (clips && ((wide && !dots && !scrolls(style.overflowX)) || (high && !scrolls(style.overflowY))))
            fail(`cut off by .${around.className}`);
          // From here on only the visible part counts. Otherwise an outer box or a neighbour would
          // be blamed for letters that aren't drawn.
          if (clips)
            [line.left, line.right] = [Math.max(line.left, box.left), Math.min(line.right, box.right)];
          // A button or any element with a background looks like a box to the user, so text that
          // sticks out of it looks wrong.
          const isBox = around.matches('button') || style.backgroundColor !== 'rgba(0, 0, 0, 0)';
          // Only the innermost such box is checked: for a label in a button on a card, that is the
          // button. Boxes that clip are dealt with above.
          if (isBox && !boxed && !clips && (wide || high)) fail(`leaves .${around.className}`);
          boxed ||= isBox;
        }
        if (gone) continue;

        const y = (line.top + line.bottom) / 2;
        for (const x of [line.left + 1, (line.left + line.right) / 2, line.right - 1]) {
          const above = document.elementsFromPoint(x, y);
          // `elementsFromPoint` lists the topmost element first, so what comes before the first
          // one that contains the text lies over it. If none contains it, -1 becomes 0 and nothing
          // counts as lying over it.
          const over = above.slice(
            0,
            Math.max(
              0,
              above.findIndex((one) => one.contains(parent)),
            ),
          );
          const picture = over.find(
            (one) => one.matches('img, svg') && holds(one.getBoundingClientRect(), x, y),
          );
          // Bars and popups may cover a page, so their pictures are no fault.
          if (picture && !picture.closest('footer, nav, .van-popup')) {
            fail('under a picture');
            break;
          }
        }
        for (const other of lines) {
          // A positive value is the width of the overlap: lines from 10 to 60 and from 55 to 90
          // share 5 pixels. Together with more than 2 pixels of shared height, that is a fault.
          const across = Math.min(line.right, other.right) - Math.max(line.left, other.left);
          const down = Math.min(line.bottom, other.bottom) - Math.max(line.top, other.top);
          if (other.node !== node && across > 1 && down > 2) fail(`runs into ${other.node.data.trim()}`);
        }
        lines.push(line);
      }
    }
    return faults;
  });

// The viewport is as high as the whole page, so that all of it is drawn.
test.use({ viewport: { width: 390, height: 3000 } });

test.beforeEach(({ page }) =>
  // Enlarges texts as phones do with a larger font size in their settings.
  page.addInitScript(() =>
    addEventListener('DOMContentLoaded', () => {
      // Waits for the document, since `document.head` may not exist yet when the init script runs.
      const style = document.createElement('style');
      style.textContent = `
        html, body { -webkit-text-size-adjust: 130% !important }
        /* Pictures and texts are found by their place, also those that take no tap. */
        * { pointer-events: auto !important }`;
      document.head.append(style);
    }),
  ),
);

async function expectReadable(page: Page, route: string) {
  await isAt(page, route.split('?')[0]!);
  await expect(top(page)).toHaveText(/\S/);
  // Measuring starts once no `.blocks` element is left, except in inert parts.
  await expect(top(page).locator('.blocks:not([inert] *)')).toHaveCount(0);
  // A soft expectation notes the faults of this route and lets the loop go on to the next. Polling
  // allows for a layout that is still settling.
  await expect
    .configure({ soft: true })
    .poll(() => findUnreadableTexts(page), route)
    .toEqual([]);
}

test('the most used pages are readable with large letters', async ({ page }) => {
  await openAs(page, people.resident);
  for (const route of routes) {
    // Changing the hash moves on within the running app, without loading it again for each route.
    await page.evaluate((address) => (location.hash = address), `/${route}`);
    await expectReadable(page, route);
  }
});

test('an office is readable with large letters on a small phone', async ({ page }) => {
  await page.setViewportSize({ width: 320, height: 3000 });
  const route = 'plugins/mch/mch/order/order';
  await openOfficeAs(page, people.merchant, route);
  // Waits for at least one order, as an empty list would be readable without proving anything.
  await expect(top(page).getByRole('button', { name: '修改地址' })).not.toHaveCount(0);
  await expectReadable(page, route);
});

test('the cart and the checkout are readable with large letters', async ({ page }) => {
  // A new account has an empty cart, so exactly the two goods added here can be expected in it.
  const { uuid } = await openAs(page, await register(page));
  for (const form of [
    { goods_id: 1, attr: 1, num: 1 },
    { goods_id: 24, attr: 59, num: 1 },
  ])
    await mallAs(page, uuid)('cart/add', form);
  await open(page, 'pages/cart/cart');
  await expect(top(page).getByRole('spinbutton')).toHaveCount(2);
  await expectReadable(page, 'pages/cart/cart');

  await page.evaluate(() => {
    const scarf = { id: 1, goods_attr_id: 1, attrs: [], num: 1, cat_id: 0 as const };
    // `void` drops the returned promise, so `evaluate` doesn't wait for it.
    void window.vorn.openOrder([{ mch_id: 0, goods_list: [scarf] }]);
  });
  await expect(top(page).getByRole('button', { name: '提交订单' })).toBeVisible();
  await expectReadable(page, 'pages/order-submit/order-submit');
});
