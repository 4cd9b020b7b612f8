import { createPinia, setActivePinia } from 'pinia';
import { useCart } from './modules/cart';
import { useGConfig } from './modules/gConfig';
import { useGift } from './modules/gift';
import { useHouse } from './modules/house';
import { useIndex } from './modules/index';
import { useIphone } from './modules/iphone';
import { useLoading } from './modules/loading';
import { useMallConfig } from './modules/mallConfig';
import { useOrder } from './modules/order';
import { useOrderSubmit } from './modules/orderSubmit';
import { usePage } from './modules/page';
import { usePagination } from './modules/pagination';
import { usePayment } from './modules/payment';
import { useRecycleSite } from './modules/recycleSite';
import { useScanCode } from './modules/scanCode';
import { useShare } from './modules/share';
import { useSignUpData } from './modules/signUpData';
import { useUser } from './modules/user';
import { useUserCenter } from './modules/userCenter';
import { useUserLocal } from './modules/userLocal';
import { useWebsocket } from './modules/websocket';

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
