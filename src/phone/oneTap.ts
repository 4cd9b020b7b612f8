import { Capacitor } from '@capacitor/core';
import { Toast } from '@capacitor/toast';
import { nativePlugin } from './native';
import { ONE_TAP_FAILED, type OneTapChoice } from './oneTapChoice';
import { oneTapPageConfig } from './oneTapPage';
import type { Page } from '@/core/ownPage';

interface Result {
  resultCode: string;
}

/**
 * A report of the plugin, which has one of the three: the token's result, an event of the page, a tap on one of our
 * buttons.
 */
interface Report {
  token?: Result & { token?: string };
  event?: Result & { result?: { isChecked?: boolean } };
  widget?: { widgetId: string };
}

interface OneTapPlugin {
  setAuthSDKInfo(options: { secret: string }): Promise<void>;
  getVersion(): Promise<unknown>;
  accelerateLoginPage(options: { timeout: number }): Promise<Result>;
  /** Opens the operator's page, and reports until that is closed. */
  getLoginToken(
    options: { timeout: number; config: object },
    onReport: (report: Report) => void,
  ): Promise<string>;
  quitLoginPage(): Promise<void>;
}

const timeout = 5000;

// Result codes of the plugin.
const HAS_TOKEN = '600000';
const PAGE_OPENED = '600001';
const NO_SIM_CARD = '600007';
const MOBILE_DATA_OFF = '600008';
/** The user has closed the operator's page. */
const CLOSED = '700000';
/** The user has tapped the button for another login. */
const OTHER_LOGIN = '700001';
/** The user has ticked or unticked the agreements. */
const AGREEMENT_TAPPED = '700003';

const plugin = nativePlugin<OneTapPlugin>('AliCloud-NirvanaPns');

/** Opens the operator's page to log in with the phone's number. Returns undefined if the user closes it. */
export async function oneTap(secret: string, page: Page | null): Promise<OneTapChoice> {
  if (plugin) return askOperator(plugin, secret);
  // A phone app without the plugin. In browsers a local server stands in for the operator.
  if (Capacitor.isNativePlatform()) return 'password';
  return (await import('./browserOneTap')).oneTap(page);
}

async function askOperator(plugin: OneTapPlugin, secret: string) {
  try {
    await plugin.setAuthSDKInfo({ secret });
    await plugin.getVersion();
  } catch {
    // If either call fails, the operator's service isn't available: the user logs in by password.
    return 'password';
  }
  return new Promise<OneTapChoice>((resolve, reject) => {
    let isPageOpen = false;
    let hasAgreed = false;
    let hasEnded = false;

    function quit(choice?: OneTapChoice) {
      if (hasEnded) return;
      hasEnded = true;
      void plugin.quitLoginPage();
      resolve(choice);
    }
    function fail() {
      // The button for the login by password is on the operator's page: users who never see that page need another way.
      if (!isPageOpen) return quit('password');
      reject(new Error(ONE_TAP_FAILED));
      // Only closes the operator's page: the promise is already rejected.
      quit();
    }
    // A toast of the phone: the operator's page covers those of the app.
    const toast = (text: string) => void Toast.show({ text });

    function onToken({ resultCode, token }: NonNullable<Report['token']>) {
      if (resultCode === PAGE_OPENED) isPageOpen = true;
      else if (resultCode === HAS_TOKEN) quit({ token: token! });
      else if (resultCode === MOBILE_DATA_OFF) {
        toast('移动网络未开启，请开启');
        if (!isPageOpen) quit('password');
      } else if (resultCode === CLOSED) quit();
      else fail();
    }

    function onEvent({ resultCode, result }: NonNullable<Report['event']>) {
      if (resultCode === CLOSED) quit();
      if (resultCode === OTHER_LOGIN) quit('password');
      if (resultCode === AGREEMENT_TAPPED) hasAgreed = result?.isChecked === true;
    }

    /** A tap on one of the buttons that `oneTapPageConfig` adds to the operator's page. */
    function onWidget(id: string) {
      if (id === 'close') quit();
      if (id !== 'weixin') return;
      if (hasAgreed) quit('weixin');
      else toast('请同意协议');
    }

    // Prepares the operator's page, so that it opens faster. After other failures than a missing SIM card,
    // `getLoginToken` below still tries to open it.
    plugin.accelerateLoginPage({ timeout }).then(
      ({ resultCode }) => resultCode === NO_SIM_CARD && quit('password'),
      () => {},
    );
    const config = oneTapPageConfig(Capacitor.getPlatform());
    plugin
      .getLoginToken({ timeout, config }, ({ token, event, widget }) => {
        if (token) onToken(token);
        if (event) onEvent(event);
        if (widget) onWidget(widget.widgetId);
      })
      .catch(fail);
  });
}
