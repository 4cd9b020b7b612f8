import { Haptics, ImpactStyle } from '@capacitor/haptics';

/** Phones and browsers without a motor do without. */
export const vibrate = () => Haptics.impact({ style: ImpactStyle.Light }).catch(() => {});
