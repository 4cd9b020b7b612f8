import { renderSVG } from 'uqr';
import { shopAtWeb, webLogin } from './login';
import { codeFor } from '../mall/scene';
import { ownServer } from '../base/answer';
import { escapeHtml } from '../base/markup';
import { webPage } from '../base/webPages';
import { timeChange } from '@/resources/base/format';

/**
 * Simulates a shop's office on a computer: the page shows a QR code, and after the merchant has scanned it, the name of
 * the shop.
 */
const PATH = '/service/office';
const RELOAD_SECONDS = 3;
/** The number of reloads until the page shows a new code. They take 4.5 minutes; a code is valid for 5. */
const MAX_RELOADS = 90;

ownServer.get(PATH, (c) => {
  // `looks` is the number of reloads since the page has shown this code.
  const { token = '', looks: reloadsBefore = '0' } = c.req.query();
  const shop = shopAtWeb(token);
  if (shop)
    return c.html(
      webPage(
        `<h1>${escapeHtml(shop.name)}</h1><p class="date">已登录电脑后台</p>
        <p class="said">订单、商品和账户都在手机的“我的店铺”里。</p>`,
      ),
    );
  const reloads = Number(reloadsBefore) + 1;
  // The condition is negated so that it is also true if `looks` isn't a number.
  const isCodeOld = !(reloads <= MAX_RELOADS);
  if (!token || isCodeOld) {
    const newToken = webLogin().token;
    return c.redirect(`${PATH}?token=${newToken}`, 303);
  }
  const root = new URL(c.req.url).origin;
  // The page of the app on which the merchant confirms the login.
  const page = { path: 'plugins/mch/mch/web-login/web-login', data: { token } };
  const validUntil = timeChange(Date.now() + MAX_RELOADS * RELOAD_SECONDS * 1000);
  const pictureUrl = codeFor(root, page, validUntil);
  // The code is drawn here. Its text is the address in the app that the picture at `/local/qr/…` would encode.
  const code = pictureUrl.replace('/local/qr', '/#');
  c.header(
    'Refresh',
    `${RELOAD_SECONDS}; url=${PATH}?${new URLSearchParams({ token, looks: String(reloads) })}`,
  );
  return c.html(
    webPage(
      `<h1>登录电脑后台</h1><p class="date">在手机上打开“我的店铺”，点“电脑后台”里的“扫码登录”，扫描下面的二维码。</p>
      <div class="codes"><figure>${renderSVG(code)}<code>${escapeHtml(code)}</code></figure></div>`,
    ),
  );
});
