import type { ExpoConfig } from 'expo/config';
import { version } from './package.json';

/**
 * The site whose profile, invite and sticker pack links open in the app. Android requires that the site lists
 * the app in `/.well-known/assetlinks.json`.
 */
const linkSite = process.env.EXPO_PUBLIC_SHORT_LINK_SITE ?? '';
/** Path prefixes of those links. The rest of the site, including its downloads, opens in the browser. */
const LINK_PATHS = ['/@', '/getstickers/', '/group-invite', '/space-invite', '/miniapp/', '/verify'];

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
    // A system backup would copy the decrypted chats off the device.
    allowBackup: false,
    // For calls: their packages do not request any permissions themselves.
    permissions: [
      'android.permission.CAMERA',
      'android.permission.RECORD_AUDIO',
      'android.permission.MODIFY_AUDIO_SETTINGS',
      'android.permission.BLUETOOTH',
      'android.permission.BLUETOOTH_CONNECT',
      'android.permission.WAKE_LOCK',
    ],
    // The package for ongoing calls requests these for scheduled reminders, which the app does not use.
    blockedPermissions: [
      'android.permission.SCHEDULE_EXACT_ALARM',
      'android.permission.ACCESS_NOTIFICATION_POLICY',
      'android.permission.SYSTEM_ALERT_WINDOW',
    ],
    adaptiveIcon: {
      foregroundImage: './assets/adaptive-icon.png',
      backgroundImage: './assets/adaptive-icon-ground.png',
    },
    // Config file of the push project. Without it there are no push notifications.
    googleServicesFile: process.env.KESTRUP_GOOGLE_SERVICES,
    intentFilters: linkSite.startsWith('https://')
      ? [
          {
            action: 'VIEW',
            autoVerify: true,
            category: ['BROWSABLE', 'DEFAULT'],
            data: LINK_PATHS.map((pathPrefix) => ({
              scheme: 'https',
              host: new URL(linkSite).host,
              pathPrefix,
            })),
          },
        ]
      : [],
  },
  web: { bundler: 'metro', output: 'single', name: 'Kestrup', lang: 'ru' },
  plugins: [
    ['expo-router', { root: './src/routes', sitemap: false }],
    ['expo-splash-screen', { image: './assets/splash-icon.png', backgroundColor: '#0D1521' }],
    'expo-secure-store',
    'expo-sqlite',
    ['expo-notifications', { icon: './assets/notification-icon.png', color: '#5b8cff' }],
    // Keeps the microphone on during a call while the app is in the background.
    ['react-native-notify-kit', { android: { foregroundService: { types: ['microphone'] } } }],
    [
      'expo-sharing',
      { android: { enabled: true, singleShareMimeTypes: ['*/*'], multipleShareMimeTypes: ['*/*'] } },
    ],
    'expo-local-authentication',
    'expo-font',
    'expo-image',
    'expo-audio',
    'expo-location',
    'expo-contacts',
    ['expo-media-library', { granularPermissions: ['photo', 'video'] }],
    './scripts/android-build.js',
  ],
  experiments: {
    typedRoutes: false,
    reactCompiler: true,
    // Code shared by two screens loads with them, not with the first page.
    chunking: { mode: 'granular' },
  },
};

export default config;
