import { nativePlugin } from './native';
import { answerFromOtherApp } from './returned';
import { askStandIn } from './standIn';
import { showActionSheet } from '@/core/dialogs';
import { getStorageSync, setStorageSync } from '@/core/storage';
import { localUrl } from '@/core/settings';
import { appName } from '@/resources/base/operator';

export interface WeixinProfile {
  openId: string;
  unionId: string;
  nickName: string;
  gender: number | string;
  avatarUrl: string;
  country: string;
  province: string;
  city: string;
}

export interface AlipayProfile {
  nickName: string;
  gender: string;
  avatar: string;
  countryCode: string;
  province: string;
  city: string;
}

export interface Profiles {
  weixin: WeixinProfile;
  alipay: AlipayProfile;
}

interface Login<P> {
  /** The own server sends this to the provider to identify the user; valid once. */
  code: string;
  profile: P;
}

interface OutsideLoginPlugin {
  login<P extends keyof Profiles>(options: { provider: P; scopes: 'auth_user' }): Promise<Login<Profiles[P]>>;
}

const plugin = nativePlugin<OutsideLoginPlugin>('outsideLogin');
const names = { weixin: '微信', alipay: '支付宝' };

/**
 * Logs in with the user's account at WeChat or Alipay. If this device can't log in that way, rejects with a text for
 * the user. If the user refuses or the login fails, rejects with anything else: callers then show their own message.
 */
export async function outsideLogin<P extends keyof Profiles>(provider: P): Promise<Login<Profiles[P]>> {
  if (plugin) return answerFromOtherApp(plugin.login({ provider, scopes: 'auth_user' }));
  if (!(await askStandIn('outside'))) throw `这里用不了${names[provider]}登录`;

  const { key, nickName, picture } = await choosePerson(provider);
  const body = new URLSearchParams({ provider, key });
  const answer = await fetch(`${localUrl}/outside`, { method: 'POST', body });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const { data } = await answer.json();
  const home = { nickName, province: '北京', city: '北京' };
  const profiles: Profiles = {
    weixin: { ...home, openId: key, unionId: key, gender: 0, avatarUrl: picture, country: '中国' },
    alipay: { ...home, gender: 'm', avatar: picture, countryCode: 'CN' },
  };
  return { code: data.code, profile: profiles[provider] };
}

/** Browsers have no such accounts: offers that of the demo resident, and one that only this browser has. */
function choosePerson(provider: keyof Profiles) {
  const browserAccount = getStorageSync('outsideAccount') || `${Date.now()}${Math.random()}`.replace('.', '');
  setStorageSync('outsideAccount', browserAccount);
  const people = [
    { key: browserAccount, nickName: '青山', picture: '/images/avatars/5.png' },
    { key: 'linxiaomei', nickName: '林晓梅', picture: '/images/avatars/1.png' },
  ];
  return new Promise<(typeof people)[number]>((resolve, reject) =>
    showActionSheet({
      title: `${names[provider]}：允许${appName}获取您的昵称和头像？`,
      itemList: [...people.map(({ nickName }) => `以“${nickName}”登录`), '模拟登录失败'],
      success: ({ tapIndex }) => (people[tapIndex] ? resolve(people[tapIndex]) : reject()),
      fail: reject,
    }),
  );
}
