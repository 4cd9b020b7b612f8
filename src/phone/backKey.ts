import { App } from '@capacitor/app';
import { goBack } from '@/core/pages';

/** Handles Android's back key: goes back in the app, or minimises it on the first page. */
export const handleBackKey = () => App.addListener('backButton', () => void (goBack() || App.minimizeApp()));
