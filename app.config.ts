import type { ExpoConfig } from 'expo/config';
import { version } from './package.json';

const config: ExpoConfig = {
  name: 'Kestrup',
  slug: 'kestrup',
  scheme: 'kestrup',
  version,
  orientation: 'default',
  userInterfaceStyle: 'automatic',
  icon: './assets/icon.png',
  android: {
    package: 'app.kestrup',
    adaptiveIcon: { foregroundImage: './assets/adaptive-icon.png', backgroundColor: '#17212b' },
  },
  web: { bundler: 'metro', output: 'single', name: 'Kestrup', lang: 'ru' },
  plugins: [
    ['expo-router', { root: './src/routes' }],
    ['expo-splash-screen', { image: './assets/splash-icon.png', backgroundColor: '#17212b' }],
    'expo-secure-store',
    'expo-sqlite',
    'expo-notifications',
    'expo-local-authentication',
    'expo-font',
    'expo-image',
  ],
  experiments: { typedRoutes: false, reactCompiler: true },
};

export default config;
