/*
 * Shares one product as a shopper would: the poster fails to draw and is reloaded, the product's
 * link is copied for a chat, and the link taken from the finished poster then opens the same
 * product for a second visitor.
 */
import { expect, test } from '@playwright/test';
import { button, copied, onlyFirst, open, toast, top } from '../app';
import { linkIn, shownToKeep } from '../poster';

const PRODUCT = 'pages/shop/shop-product-detail/shop-product-detail';

test('a poster leads a friend to the goods; if drawing it has failed, the second attempt succeeds', async ({
  page,
  context,
  browser,
  baseURL,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await onlyFirst(page, '**/local/qr/**');
  const tap = (name: string) => button(page, name).click();

  await open(page, `${PRODUCT}?goodsId=1`);
  await tap('分享');
  await expect(top(page).getByText('图片加载失败，请重试')).toBeVisible();
  // This button hands out the poster, so it has to wait for the picture; 微信 only copies a link and
  // works without it.
  await expect(top(page).getByRole('button', { name: '朋友圈' })).toBeDisabled();
  await expect(top(page).getByRole('button', { name: '微信' })).toBeEnabled();
  await tap('重新加载');
  await expect(top(page).getByRole('img', { name: /^红富士苹果.*¥29.90/ })).toBeVisible();

  await tap('微信');
  await toast(page, '链接已复制，快去发给好友吧');
  await copied(page, `${baseURL}/#/${PRODUCT}?goodsId=1`);

  await tap('朋友圈');
  const link = await linkIn(await shownToKeep(page));
  // A new context shares no cookies or storage with the first page, so the link alone must lead to
  // the product.
  const friend = await (await browser.newContext()).newPage();
  await friend.goto(link);
  await expect(
    top(friend)
      .getByRole('heading', { name: /^红富士苹果/ })
      .first(),
  ).toBeVisible();
});
