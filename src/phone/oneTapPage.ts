import { baseUrl } from '@/core/settings';
import colours from '@/styles/colours.css?raw';
import { ownColour } from '@/resources/base/colour';
import { appName } from '@/resources/base/operator';

const ink = '#222227';
// Pictures in `public`.
const loginPicture = 'static/login-btn.png';
const closePicture = 'static/close.png';

/**
 * The configuration of the page on which users log in by one tap, with the phone's number. The mobile operator's page
 * is shown by a native plugin (`oneTap.ts`), which defines the keys, and takes all values as texts. Android and iPhones
 * have different keys, and only the page on Android has a button to log in by 微信.
 */
export function oneTapPageConfig(platform: string) {
  const width = String(screen.width - 20);
  /** The unit for the position of the lower widgets, which depends on the height of the screen. */
  const heightUnit = Math.trunc((screen.height - 80) / 20);
  const title = { textContent: `欢迎登录${appName}`, textSize: '30' };

  /** The settings that are the same on both platforms. */
  const sharedConfig = {
    setCheckboxHidden: 'false',
    setSwitchHidden: 'false',
    setBackgroundUi: { backgroundColor: '#FFFFFF' },
    // From the source file: in the built styles "#00aa55" is shortened to "#0a5", which Android can't read.
    setWebNavUi: { bgColor: ownColour(colours, 'mark'), textColor: '#FFFFFF' },
    setAppPrivacyOne: { title: '《隐私协议》', url: `${baseUrl}/images/protocol.html` },
    setAppPrivacyTwo: { title: '《注册及服务协议》', url: `${baseUrl}/images/mobileProtocol.html` },
  };
  const checkbox = { width: '18', height: '18' };
  const headerBar = { bgColor: '#FFFFFF', returnImgPath: closePicture };
  const phoneNumber = { textColor: ink, textSize: '30' };
  const slogan = { textColor: '#B1B1B1', textSize: '12' };
  const loginButton = {
    text: '本机号码一键登录',
    textColor: '#FFFFFF',
    textSize: '18',
    toastHidden: 'false',
  };
  /** The button for users who log in by password instead. */
  const passwordButton = { text: '账号登录/注册', textColor: ink, textSize: '16' };
  const privacy = {
    beforeText: '请您阅读并同意',
    baseColor: ink,
    vendorPrivacyPrefix: '《',
    vendorPrivacySuffix: '》',
    marginLeftAndRight: '50',
    operatorIndex: '0',
  };

  if (platform === 'android')
    return {
      uiConfig: {
        ...sharedConfig,
        setStatusBarColor: '#FFFFFF',
        setStatusBarLightColor: 'true',
        setCheckBoxUi: { ...checkbox, defaultChecked: 'false' },
        setNavUi: { ...headerBar, returnImgWidth: '48', returnImgHeight: '48' },
        setNumberUi: { ...phoneNumber, offsetY: '217' },
        setSloganUi: { ...slogan, offsetY: '270' },
        setLoginBtnUi: { ...loginButton, imgPath: loginPicture, width: '300', height: '44', offsetY: '310' },
        setSwitchUi: { ...passwordButton, offsetY: '370', offsetY_B: '' },
        setPrivacyUi: { ...privacy, gravity: '1' },
      },
      widgets: {
        widget1: {
          widgetId: 'close',
          type: 'ImageView',
          backgroundImage: closePicture,
          locate: '1',
          left: '24',
          top: '102',
          width: '24',
          height: '24',
        },
        widget2: {
          widgetId: 'line',
          type: 'TextView',
          textContent: '-其他方式登录-',
          textSize: '13',
          textColor: ink,
          left: '10',
          top: String(15 * heightUnit),
          width,
          height: '20',
          locate: '0',
        },
        widget3: {
          widgetId: 'weixin',
          type: 'ImageView',
          backgroundImgPath: 'static/wx.png',
          locate: '0',
          left: '160',
          top: String(16 * heightUnit),
          width: '40',
          height: '40',
        },
        widget4: {
          widgetId: 'loginTitle',
          type: 'TextView',
          ...title,
          textColor: '#ff262928',
          top: '50',
          locate: '0',
        },
      },
    };

  return {
    uiConfig: {
      ...sharedConfig,
      presentDirection: '0',
      animationDuration: '1',
      setCheckBoxUi: checkbox,
      setNavUi: {
        ...headerBar,
        returnImgWidth: '24',
        returnImgHeight: '24',
        returnImgX: '15',
        returnImgY: '10',
        textColor: '#FFFFFF',
      },
      setNumberUi: { ...phoneNumber, y: '217' },
      setSloganUi: { ...slogan, y: '285' },
      setLoginBtnUi: {
        ...loginButton,
        y: '339',
        imgPath: loginPicture,
        activeImgPath: loginPicture,
        invalidImgPath: loginPicture,
        hightedImgPath: loginPicture,
      },
      setSwitchUi: { ...passwordButton, y: '420' },
      setPrivacyUi: { ...privacy, alignment: '1' },
    },
    widgets: [
      {
        widgetId: 'loginTitle',
        type: 'Label',
        alignment: '1',
        ...title,
        textColor: ink,
        x: '10',
        y: '50',
        width,
        height: '33',
      },
    ],
  };
}
