/** Facilities of a few lines each. They come in one file, since on a phone every file costs a round trip. */
export { heedBackKey } from './backKey';
export { heedCamera } from './behindCamera';
export { batchSave } from './album';
export { call } from './call';
export { heedLetters } from './letters';
export { heedLinks } from './links';
export { locate, mayLocate } from './location';
export { subscribe } from './messages';
export { openMiniProgram } from './miniProgram';
export { outsideLogin } from './outsideLogin';
export { requestPayment } from './payment';
export { allow, openAppSettings } from './permissions';
export { listen } from './speech';
export { closeSplash } from './splash';
export { vibrate } from './vibrate';
