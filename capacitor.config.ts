import type { CapacitorConfig } from '@capacitor/cli';

export default {
  appId: 'com.vorn.residents',
  appName: 'Vorn',
  webDir: 'dist',
  // Before Android 15 pages end below the status bar by themselves.
  android: { adjustMarginsForEdgeToEdge: 'auto' },
  plugins: { SplashScreen: { launchAutoHide: false } },
} satisfies CapacitorConfig;
