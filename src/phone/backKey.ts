import { App } from '@capacitor/app';
import { goBack } from '@/core/pages';

/** The phone app gets the back key to itself: where there is nothing to go back from, it makes way. */
export const heedBackKey = () => App.addListener('backButton', () => void (goBack() || App.minimizeApp()));
