/*
 * Opens the login page, through the app's own page navigation.
 */
import { openPage } from './pages';

export const startPhoneLogin = () => openPage('pages/owner/login/login');
