import { Capacitor } from '@capacitor/core';
import { AndroidSettings, IOSSettings, NativeSettings } from 'capacitor-native-settings';
import { NOT_ALLOWED } from './lastPlace';
import { locate } from './location';
import { withTimeout, PERMISSION_TIMEOUT_MS } from './patience';
import { appReturn } from './returned';
import { confirm } from '@/core/dialogs';

/**
 * Asks for the camera or the microphone. False only if the user refuses: a missing device is reported when it is used.
 */
async function askFor(kind: MediaStreamConstraints) {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(kind);
    stream.getTracks().forEach((track) => track.stop());
    return true;
  } catch (error) {
    return (error as Error).name !== 'NotAllowedError';
  }
}
/** Like `askFor`, but also false if the user ignores the question for some time. */
const mayRecord = (kind: MediaStreamConstraints) =>
  withTimeout(askFor(kind), PERMISSION_TIMEOUT_MS).catch(() => false);

/**
 * Whether the app may use a facility; asks the user if they haven't decided yet. Accepts the names of both systems:
 * "record" and "android.permission.RECORD_AUDIO" are the microphone.
 */
export async function allow(permission: string) {
  // Choosing photos needs no permission, and the album asks when the first picture is saved.
  if (/photo|storage/i.test(permission)) return true;
  if (/location/i.test(permission))
    return locate().then(
      () => true,
      // The phone may only have found no position: that isn't a refusal.
      (why) => why !== NOT_ALLOWED,
    );
  if (/camera/i.test(permission)) return mayRecord({ video: true });
  if (/record/i.test(permission)) return mayRecord({ audio: true });
  return false;
}

/** Opens the phone's settings of the app, where the user can change permissions. Settles when the user is back. */
export async function openAppSettings() {
  if (!Capacitor.isNativePlatform()) {
    const options = { showCancel: false, confirmText: '知道了' };
    return void (await confirm('请在浏览器的网站设置中允许本站使用该权限，然后重试', options));
  }
  // Listens from now on, before the settings open.
  const userIsBack = appReturn();
  await NativeSettings.open({
    optionAndroid: AndroidSettings.ApplicationDetails,
    optionIOS: IOSSettings.App,
  });
  return userIsBack;
}
