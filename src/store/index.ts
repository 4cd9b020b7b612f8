import { createPinia, setActivePinia } from 'pinia';
import { useGConfig } from './gConfig';
import { useGift } from './gift';
import { useIphone } from './iphone';
import { useLoading } from './loading';
import { useMallConfig } from './mallConfig';
import { useOrder } from './order';
import { useMallPage } from './page';
import { usePayment } from './payment';
import { useRecycleSite } from './recycleSite';
import { useSignUpData } from './signUpData';
import { useCart, useHouse, useIndex, useOrderSubmit, usePagination, useScanCode, useShare } from './unused';
import { useUser } from './user';
import { useUserCenter } from './userCenter';
import { useUserLocal } from './userLocal';
import { useWebsocket } from './websocket';

export const pinia = createPinia();
setActivePinia(pinia);

/** The central store, by module: state that several screens share while the app runs. */
export const store = {
  gConfig: useGConfig(),
  iphone: useIphone(),
  user: useUser(),
  userLocal: useUserLocal(),
  signUpData: useSignUpData(),
  recycleSite: useRecycleSite(),
  order: useOrder(),
  loading: useLoading(),
  payment: usePayment(),
  page: useMallPage(),
  share: useShare(),
  mallConfig: useMallConfig(),
  cart: useCart(),
  userCenter: useUserCenter(),
  orderSubmit: useOrderSubmit(),
  index: useIndex(),
  pagination: usePagination(),
  scanCode: useScanCode(),
  websocket: useWebsocket(),
  house: useHouse(),
  gift: useGift(),
};

/** Modules that don't depend on the user. */
const phoneModules: object[] = [
  store.gConfig,
  store.iphone,
  store.loading,
  store.mallConfig,
  store.gift,
  store.userLocal,
];

/** Deletes a user's data from the store, for the next user. All but `user`, which `src/session` resets. */
export function forgetPerson() {
  for (const module of Object.values(store))
    if (!phoneModules.includes(module) && module !== store.user) module.$reset();
  // The next user starts with the community nearest to the phone.
  Object.assign(store.userLocal, {
    viliage: store.userLocal.residentialList[0] ?? null,
    hasChosen: false,
  });
}
