/**
 * The native modules of a phone, implemented with Node. The packages around them and all of our code run
 * unchanged. A module that is missing here is missing for the app, as on a phone whose build lacks it.
 */
import { createHash, randomFillSync, randomUUID } from 'node:crypto';
import * as FileSystem from '../../../node_modules/expo-file-system/mocks/FileSystem';
import { ExpoMediaLibraryNext } from './gallery';
import { ExpoFetchModule, ExpoNetwork } from './network';
import { ExpoSQLite } from './sqlite';

type NativeModule = Record<string, unknown>;

const entries = new Map<string, string>();

const ExpoSecureStore = {
  getValueWithKeyAsync: async (name: string) => entries.get(name) ?? null,
  getValueWithKeySync: (name: string) => entries.get(name) ?? null,
  setValueWithKeyAsync: async (value: string, name: string) => void entries.set(name, value),
  deleteValueWithKeyAsync: async (name: string) => void entries.delete(name),
};

const ExpoCrypto = {
  getRandomValues: (bytes: Uint8Array) => randomFillSync(bytes),
  randomUUID: () => randomUUID(),
  digest: (_sha256: string, output: Uint8Array, bytes: Uint8Array) =>
    output.set(createHash('sha256').update(bytes).digest()),
};

const ExpoDevice = {
  isDevice: true,
  manufacturer: 'Acme',
  modelName: 'Phone 1',
  osName: 'Android',
  osVersion: '17',
};
const ExpoApplication = {
  nativeApplicationVersion: '1.0.0',
  nativeBuildVersion: '1',
  applicationId: 'app.kestrup',
};
const ExponentConstants = { manifest: { name: 'Kestrup', slug: 'kestrup', scheme: 'kestrup' } };

const position = { coords: { latitude: 55.79, longitude: 49.12, accuracy: 12.4 }, timestamp: 0 };
const ExpoLocation = {
  requestForegroundPermissionsAsync: async () => ({ granted: true }),
  hasServicesEnabledAsync: async () => true,
  getLastKnownPositionAsync: async () => null,
  getCurrentPositionAsync: async () => position,
  reverseGeocodeAsync: async () => [{ city: 'Казань', street: 'Кремлёвская улица', streetNumber: '2' }],
};

/** A module whose results the screens do not need: every call succeeds and returns nothing. */
const silentModule = new Proxy({} as NativeModule, {
  get(_, name) {
    if (typeof name === 'symbol' || name === 'then') return undefined;
    return name === 'addListener' ? () => ({ remove() {} }) : async () => undefined;
  },
});

class Player {
  addListener() {
    return { remove() {} };
  }
  play() {}
  pause() {}
  release() {}
}

const ANNA = {
  fullName: 'Анна Ли',
  givenName: 'Анна',
  familyName: 'Ли',
  company: null,
  phones: [{ id: '1', number: '+7 999 000-00-01' }],
  emails: [{ id: '1', address: 'anna@example.com' }],
  image: null,
  thumbnail: 'content://photos/1',
  dates: [
    { id: '1', label: 'anniversary', date: { day: 9, month: 9, year: 2019 } },
    { id: '2', label: 'birthday', date: { day: 3, month: 5 } },
  ],
};

/** An address book with one contact. */
class PhoneContact {
  /** Throws like Android, where the field `birthday` does not exist. */
  static getAllDetails = async (fields: string[]) => {
    if (fields.includes('birthday')) throw new Error('Cannot cast a text to ContactField');
    return [ANNA];
  };
  static presentPicker = async () => new PhoneContact();
  getDetails = async () => ANNA;
}

/** Nothing is shared unless a test sets it. */
const ShareIntent = {
  getInitialSharedText: async (): Promise<string | null> => null,
  getInitialSharedMedia: async () => [],
  consumeShareTarget: async (): Promise<string | null> => null,
  addListener: () => ({ remove() {} }),
  moveToBack() {},
};

const SILENT_MODULES = [
  'ExpoAsset',
  'ExpoBackgroundNotificationTasksModule',
  'ExpoBadgeModule',
  'ExpoCamera',
  'ExpoClipboard',
  'ExpoContacts',
  'ExpoHaptics',
  'ExpoImage',
  'ExpoDocumentPicker',
  'ExpoImageManipulator',
  'ExpoIntentLauncher',
  'ExponentImagePicker',
  'ExpoKeepAwake',
  'ExpoLinking',
  'ExpoLocalAuthentication',
  'ExpoNavigationBar',
  'ExpoNotificationCategoriesModule',
  'ExpoNotificationChannelGroupManager',
  'ExpoNotificationChannelManager',
  'ExpoNotificationPermissionsModule',
  'ExpoNotificationPresenter',
  'ExpoNotificationScheduler',
  'ExpoNotificationsEmitter',
  'ExpoNotificationsHandlerModule',
  'ExpoPushTokenManager',
  'ExpoScreenOrientation',
  'ExpoSharing',
  'ExpoSplashScreen',
  'ExpoSystemUI',
  'ExpoTaskManager',
  'ExpoWebBrowser',
  'NotificationsServerRegistrationModule',
];

export const nativeModules: Record<string, NativeModule> = {
  ExpoSQLite,
  ExpoSecureStore,
  ExpoCrypto,
  ExpoCryptoAES: { EncryptionKey: class {}, SealedData: class {} },
  ExpoAudio: { AudioPlayer: Player, AudioRecorder: Player, setAudioModeAsync: async () => {} },
  ExpoVideo: { VideoPlayer: Player },
  FileSystem,
  ExpoFetchModule,
  ExpoNetwork,
  ExpoFontLoader: { getLoadedFonts: () => [], loadAsync: async () => {} },
  ExpoDevice,
  ExpoLocation,
  ExpoMediaLibraryNext,
  ExpoContactsNext: {
    Contact: PhoneContact,
    requestPermissionsAsync: async () => ({ granted: true }),
    addListener: () => ({ remove() {} }),
  },
  ExpoApplication,
  ExponentConstants,
  ShareIntent,
  ...Object.fromEntries(SILENT_MODULES.map((name) => [name, silentModule])),
};
