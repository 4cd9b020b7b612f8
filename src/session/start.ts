import { stack } from '@/core/pages';
import { reportNetworkFailure } from '@/core/request';
import { phone } from '@/phone';

/**
 * Starts a login on the page in front: first offers to log in by one tap, with the phone's own number. There the user
 * can choose another method.
 */
export function userLogin() {
  const page = stack.top;
  // The key of the mobile operators' service for the one-tap login; there is none for browsers.
  const { VITE_ONE_TAP_IOS: ios = '', VITE_ONE_TAP_ANDROID: android = '' } = import.meta.env;
  const secret = { ios, android, web: '' }[phone.systemInfo().platform];
  void import('./roads').then(({ userPhoneLogin }) => userPhoneLogin(secret, page), reportNetworkFailure);
}
