import { SplashScreen } from '@capacitor/splash-screen';

/** Closes the start screen of the phone apps; `launch` calls this some seconds after the start. */
export const closeSplash = () => SplashScreen.hide();
