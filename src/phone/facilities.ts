/** The phone's small facilities, loaded as one file: on a phone, every file costs a round trip. */
export { handleBackKey } from './backKey';
export { restoreAfterCamera } from './behindCamera';
export { batchSave } from './album';
export { call } from './call';
export { followFontSize } from './letters';
export { handleLinks } from './links';
export { locate, mayLocate } from './location';
export { subscribe } from './messages';
export { openMiniProgram } from './miniProgram';
export { outsideLogin } from './outsideLogin';
export { requestPayment } from './payment';
export { allow, openAppSettings } from './permissions';
export { listen } from './speech';
export { closeSplash } from './splash';
export { vibrate } from './vibrate';
