import { nativePlugin } from './native';
import { answeredThere } from './returned';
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
  /** With it a server asks the provider who has logged in; good once. */
  code: string;
  profile: P;
}

interface OutsideLoginPlugin {
  login<P extends keyof Profiles>(options: { provider: P; scopes: 'auth_user' }): Promise<Login<Profiles[P]>>;
}

const plugin = nativePlugin<OutsideLoginPlugin>('outsideLogin');
const names = { weixin: '微信', alipay: '支付宝' };

/**
 * Logs in with the person's account at WeChat or Alipay; rejects when they refuse or it fails, and with a text where
 * nobody can be asked for it.
 */
export async function outsideLogin<P extends keyof Profiles>(provider: P): Promise<Login<Profiles[P]>> {
  if (plugin) return answeredThere(plugin.login({ provider, scopes: 'auth_user' }));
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

/** A browser has no such account: it offers the demo resident's, and one of its own that is new here. */
function choosePerson(provider: keyof Profiles) {
  const own = getStorageSync('outsideAccount') || `${Date.now()}${Math.random()}`.replace('.', '');
  setStorageSync('outsideAccount', own);
  const people = [
    { key: own, nickName: '青山', picture: '/images/avatars/5.png' },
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
