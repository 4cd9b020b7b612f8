import { Haptics, ImpactStyle } from '@capacitor/haptics';

/** Does nothing on devices that can't vibrate. */
export const vibrate = () => Haptics.impact({ style: ImpactStyle.Light }).catch(() => {});
