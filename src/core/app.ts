/*
 * Gathers the app's shared services into one object and offers it in two ways: `useApp` hands it
 * to scripts, and `installApp` puts its entries on Vue's global properties for templates and
 * `this`. Both lead to the same object, so state in it, such as the list in `popupAd`, is common
 * to the whole app. Login, payment and link code is imported inside the functions that need it, so
 * these entries answer with promises, even where the work itself is short.
 */
import type { App } from 'vue';
import { api } from './api';
import * as tips from './dialogs';
import * as events from './events';
import type { Link } from '@/links/jump';
import { mallApi } from './mallApi';
import * as mallConfig from './mallConfig';
import { platDiff } from './pages';
import { platform, request } from './request';
import { baseUrl, oneUrl } from './settings';
import { goodsRemind, shareAppMessage, subscribe } from '@/links/share';
import * as storage from './storage';
import * as user from '@/session/mallUser';
import * as utils from './utils';
import { showRefusal } from './work';
import { phone } from '@/phone';
import { store } from '@/store';

// Most visits begin logged in.
const userLogin = () => import('@/session/roads');
/**
 * A type import vanishes when compiled, so this line doesn't load the login code.
 */
type UserLogin = typeof import('@/session/roads');

const popupAd = {
  list: {} as Record<string, boolean>,
  show: null as unknown,
  first: {},
  is_storage: false,
  // `??=` writes only if the key has no value yet: a new key becomes true, but one that was set to
  // false stays false when it is registered again.
  setList(key: string) {
    popupAd.list[key] ??= true;
  },
};

/** The app-wide services, under the names by which screens and their views know them. */
const context = {
  $store: store,
  $platform: platform,
  $request: request,
  $baseUrl: baseUrl,
  $oneUrl: oneUrl,
  $api: api,
  $mallApi: mallApi,
  $utils: utils,
  $uniCopy: utils.uniCopy,
  $uploadFile: utils.uploadFile,
  $phoneReg: utils.phoneReg,
  $phoneHide: utils.phoneHide,
  $idNumberHide: utils.idNumberHide,
  $throttle: utils.throttle,
  $debounce: utils.debounce,
  $renderTime: utils.renderTime,
  $timeChange: utils.timeChange,
  $timeAgo: utils.timeAgo,
  $batchSave: utils.batchSave,
  $richTextConversion: utils.richTextConversion,
  $objectValues: utils.objectValues,
  $objectToUrlParams: utils.objectToUrlParams,
  $deepClone: utils.deepClone,
  $colorRgba: utils.colorRgba,
  $deleteUrlParam: utils.deleteUrlParam,
  $user: user,
  $userLogin: {
    // The first call loads the module, and later calls reuse it. If loading fails, the caller's
    // promise rejects, just as for a failed login.
    userPhoneLogin: async (secret: string) => (await userLogin()).userPhoneLogin(secret),
    userWXLogin: async () => (await userLogin()).userWXLogin(),
    userZFBLogin: async () => (await userLogin()).userZFBLogin(),
    wxLoginUpdate: async (...login: Parameters<UserLogin['wxLoginUpdate']>) =>
      (await userLogin()).wxLoginUpdate(...login),
    zfbLoginUpdate: async (...login: Parameters<UserLogin['zfbLoginUpdate']>) =>
      (await userLogin()).zfbLoginUpdate(...login),
  },
  $storage: storage,
  $tips: tips,
  $event: events,
  $const: { EVENT_USER_LOGIN: events.EVENT_USER_LOGIN, EVENT_USER_REGISTER: events.EVENT_USER_REGISTER },
  $showLoading: store.loading.show,
  $hideLoading: store.loading.hide,
  $mallConfig: mallConfig,
  $popupAd: popupAd,
  /** Pays a mall payment order. Most visits pay nothing: the panel comes when it is needed. */
  $payment: {
    pay: async (id: number | string) => (await import('@/components/mall/appPayment/payment')).pay(id),
  },
  /** Follows a link of the server. */
  $jump: (link: Link) => import('@/links/jump').then(({ jump }) => jump(link), showRefusal),
  $shareAppMessage: shareAppMessage,
  $subscribe: subscribe,
  $goodsRemind: goodsRemind,
  $platDiff: platDiff,
  $permision: {
    judgeIosPermission: phone.allow,
    // Turns the yes or no of `phone.allow` into a number. Compare it with 1: the -1 of a refusal
    // also counts as true in a condition.
    requestAndroidPermission: async (name: string) => ((await phone.allow(name)) ? 1 : -1),
    gotoAppPermissionSetting: phone.openAppSettings,
  },
  /** The place for work that every mall page must do when it loads. */
  $commonLoad: { onload: (_query?: Record<string, string>) => {} },
  $validation: {
    // True for null, undefined, "", [] and {}. A text of spaces isn't empty, as each character
    // counts as a key.
    isEmpty: (value: object | string | null | undefined) => !value || Object.keys(value).length === 0,
    array: Array.isArray,
  },
  /** How the app was opened; 1001 is the home screen's icon. */
  $appScene: 1001,
};

export type Context = typeof context;

declare module 'vue' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- gives views the context's names
  interface ComponentCustomProperties extends Context {}
}

export const useApp = () => context;

/**
 * Call it once for each app: the properties can't be redefined, so a second call would throw.
 */
export function installApp(app: App) {
  // The getter looks the entry up at each access, so views see an entry of `context` that is
  // replaced later.
  for (const name of Object.keys(context) as (keyof Context)[])
    Object.defineProperty(app.config.globalProperties, name, { get: () => context[name], enumerable: true });
}
