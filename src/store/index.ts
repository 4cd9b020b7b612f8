import { createPinia, setActivePinia } from 'pinia';
import { useCart } from './cart';
import { useGConfig } from './gConfig';
import { useGift } from './gift';
import { useHouse } from './house';
import { useIndex } from './mallHome';
import { useIphone } from './iphone';
import { useLoading } from './loading';
import { useMallConfig } from './mallConfig';
import { useOrder } from './order';
import { useOrderSubmit } from './orderSubmit';
import { usePage } from './page';
import { usePagination } from './pagination';
import { usePayment } from './payment';
import { useRecycleSite } from './recycleSite';
import { useScanCode } from './scanCode';
import { useShare } from './share';
import { useSignUpData } from './signUpData';
import { useUser } from './user';
import { useUserCenter } from './userCenter';
import { useUserLocal } from './userLocal';
import { useWebsocket } from './websocket';

export const pinia = createPinia();
setActivePinia(pinia);

/** The central store: what the whole app knows, by module, for as long as it runs. */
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
  page: usePage(),
  share: useShare(),
  mallConfig: useMallConfig(),
  cart: useCart(),
  userCenter: useUserCenter(),
  orderSubmit: useOrderSubmit(),
  gift: useGift(),
  index: useIndex(),
  pagination: usePagination(),
  scanCode: useScanCode(),
  websocket: useWebsocket(),
  house: useHouse(),
};
