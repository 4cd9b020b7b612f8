import { Capacitor } from '@capacitor/core';
import { AndroidSettings, IOSSettings, NativeSettings } from 'capacitor-native-settings';
import { NOT_ALLOWED } from './lastPlace';
import { locate } from './location';
import { inTime, LONGEST_QUESTION } from './patience';
import { returned } from './returned';
import { confirm } from '@/core/dialogs';

/** Only a person's refusal is one: what is missing tells itself when it is used. */
async function askFor(kind: MediaStreamConstraints) {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(kind);
    stream.getTracks().forEach((track) => track.stop());
    return true;
  } catch (error) {
    return (error as Error).name !== 'NotAllowedError';
  }
}
const mayRecord = (kind: MediaStreamConstraints) => inTime(askFor(kind), LONGEST_QUESTION).catch(() => false);

/**
 * Whether the app may use a facility; asks the person who hasn't answered yet. Takes the names of both
 * systems: "record" and "android.permission.RECORD_AUDIO" are the microphone.
 */
export async function allow(permission: string) {
  // Picking photos needs none, and the album asks with the first picture.
  if (/photo|storage/i.test(permission)) return true;
  if (/location/i.test(permission))
    return locate().then(
      () => true,
      (why) => why !== NOT_ALLOWED,
    );
  if (/camera/i.test(permission)) return mayRecord({ video: true });
  if (/record/i.test(permission)) return mayRecord({ audio: true });
  return false;
}

/** Leads to where a person changes an earlier answer; settles when they are back. */
export async function openAppSettings() {
  if (!Capacitor.isNativePlatform()) {
    const options = { showCancel: false, confirmText: '知道了' };
    return void (await confirm('请在浏览器的网站设置中允许本站使用该权限，然后重试', options));
  }
  const back = returned();
  await NativeSettings.open({
    optionAndroid: AndroidSettings.ApplicationDetails,
    optionIOS: IOSSettings.App,
  });
  return back;
}
