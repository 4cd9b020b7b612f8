import type { CapacitorConfig } from '@capacitor/cli';

export default {
  appId: 'com.vorn.residents',
  appName: 'Vorn',
  webDir: 'dist',
  plugins: { SplashScreen: { launchAutoHide: false } },
} satisfies CapacitorConfig;
