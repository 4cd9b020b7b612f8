import { stack } from '@/core/pages';
import { reportNetworkFailure } from '@/core/request';
import { phone } from '@/phone';

/** Starts the one-tap login with the phone's own number, on the page that was tapped. */
export function userLogin() {
  const page = stack.top;
  const { VITE_ONE_TAP_IOS: ios = '', VITE_ONE_TAP_ANDROID: android = '' } = import.meta.env;
  const secret = { ios, android, web: '' }[phone.systemInfo().platform];
  void import('./roads').then(({ userPhoneLogin }) => userPhoneLogin(secret, page), reportNetworkFailure);
}
