import { stack } from '@/core/pages';
import { reportNetworkFailure } from '@/core/request';
import { phone } from '@/phone';

/** Starts a login on the page in front: first by one tap, with the phone's own number. */
export function userLogin() {
  const page = stack.top;
  const { VITE_ONE_TAP_IOS: ios = '', VITE_ONE_TAP_ANDROID: android = '' } = import.meta.env;
  const secret = { ios, android, web: '' }[phone.systemInfo().platform];
  void import('./roads').then(({ userPhoneLogin }) => userPhoneLogin(secret, page), reportNetworkFailure);
}
