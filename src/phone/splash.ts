import { SplashScreen } from '@capacitor/splash-screen';

export const closeSplash = () => SplashScreen.hide();
