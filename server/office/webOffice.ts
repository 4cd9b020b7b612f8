import { renderSVG } from 'uqr';
import { shopAtWeb, webLogin } from './login';
import { codeFor } from '../mall/scene';
import { ownServer } from '../base/answer';
import { plain } from '../base/markup';
import { webPage } from '../base/webPages';
import { timeChange } from '@/resources/base/format';

/** Stands for the office on a computer: its code is scanned with the phone, and from then on it names the shop. */
const PATH = '/service/office';
const LOOKS_EVERY = 3;
/** A code is good for five minutes; then the page shows a new one. */
const LOOKS = 90;

ownServer.get(PATH, (c) => {
  const { token = '', looks = '0' } = c.req.query();
  const shop = shopAtWeb(token);
  if (shop)
    return c.html(
      webPage(
        `<h1>${plain(shop.name)}</h1><p class="date">已登录电脑后台</p>
        <p class="said">订单、商品和账户都在手机的“我的店铺”里。</p>`,
      ),
    );
  const looked = Number(looks) + 1;
  if (!token || !(looked <= LOOKS)) {
    const fresh = webLogin().token;
    return c.redirect(`${PATH}?token=${fresh}`, 303);
  }
  const root = new URL(c.req.url).origin;
  const page = { path: 'plugins/mch/mch/web-login/web-login', data: { token } };
  const picture = codeFor(root, page, timeChange(Date.now() + LOOKS * LOOKS_EVERY * 1000));
  const code = picture.replace('/local/qr', '/#');
  c.header('Refresh', `${LOOKS_EVERY}; url=${PATH}?${new URLSearchParams({ token, looks: String(looked) })}`);
  return c.html(
    webPage(
      `<h1>登录电脑后台</h1><p class="date">在手机上打开“我的店铺”，点“电脑后台”里的“扫码登录”，扫描下面的二维码。</p>
      <div class="codes"><figure>${renderSVG(code)}<code>${plain(code)}</code></figure></div>`,
    ),
  );
});
