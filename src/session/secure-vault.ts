import { parseSessionUser } from '@/model/parsers/people';
import type { SessionUser } from '@/model/types/session';
import { deleteItem, getItem, setItem } from '@/platform/secure-store';
import { STARTUP_SETTINGS } from '@/platform/startup-settings';
import { parseJson } from '@/tools/parse-json';

/** All entries of this installation. Sign-out deletes only the tokens and the cached user. */
export const SecureVaultKeys = {
  accessToken: 'access_token',
  refreshToken: 'refresh_token',
  cachedUser: 'cached_user',
  leaving: 'leaving',
  lateSignOut: 'late_sign_out',
  deviceId: 'device_id',
  appLockPinHash: 'app_lock_pin_hash',
  appLockDecoyPinHash: 'app_lock_decoy_pin_hash',
  appLockBiometricEnabled: 'app_lock_biometric_enabled',
  appLockChange: 'app_lock_change',
  decoyScenarioIds: 'decoy_scenario_ids',
  downloadsFolderUri: 'downloads_folder_uri',
  lastKnownDisplayName: 'last_known_display_name',
  trustedLinkChats: 'trusted_link_chats',
  ...STARTUP_SETTINGS,
} as const;

/** Whether the app is locked, and whether the last PIN was the decoy PIN. */
export interface AppLockChange {
  locked: boolean;
  decoyMode: boolean;
  /** Milliseconds since the epoch, later than the previous change. */
  changedAt: number;
}

export interface VaultStorage {
  getItem(name: string): Promise<string | null>;
  setItem(name: string, value: string): Promise<void>;
  deleteItem(name: string): Promise<void>;
  makeRandomId(): string;
}

export function createSecureVault(storage: VaultStorage) {
  const keys = SecureVaultKeys;
  const createTextEntry = (name: string) => ({
    get: () => storage.getItem(name),
    set: (value: string) => storage.setItem(name, value),
    clear: () => storage.deleteItem(name),
  });
  const accessToken = createTextEntry(keys.accessToken);
  const refreshToken = createTextEntry(keys.refreshToken);
  const pinHash = createTextEntry(keys.appLockPinHash);
  const decoyPinHash = createTextEntry(keys.appLockDecoyPinHash);
  const downloadsFolder = createTextEntry(keys.downloadsFolderUri);
  const displayName = createTextEntry(keys.lastKnownDisplayName);

  return {
    getAccessToken: accessToken.get,
    setAccessToken: accessToken.set,
    getRefreshToken: refreshToken.get,
    setRefreshToken: refreshToken.set,
    async clearTokens() {
      await Promise.all([accessToken.clear(), refreshToken.clear()]);
    },

    /**
     * The user has tapped «Выход». If the app closes before sign-out is complete, the next start completes
     * it.
     */
    isSigningOut: async () => (await storage.getItem(keys.leaving)) === '1',
    setSigningOut: (isSigningOut: boolean) =>
      isSigningOut ? storage.setItem(keys.leaving, '1') : storage.deleteItem(keys.leaving),

    getCachedUser: async (): Promise<SessionUser | null> =>
      parseSessionUser(parseJson(await storage.getItem(keys.cachedUser))),
    setCachedUser: (user: SessionUser) => storage.setItem(keys.cachedUser, JSON.stringify(user)),
    clearCachedUser: () => storage.deleteItem(keys.cachedUser),

    /** Returns the id of this installation, not the one by which the server knows the device. */
    async getOrCreateDeviceId(): Promise<string> {
      const stored = await storage.getItem(keys.deviceId);
      if (stored) return stored;
      const created = `device-${storage.makeRandomId()}`;
      await storage.setItem(keys.deviceId, created);
      return created;
    },

    getAppLockPinHash: pinHash.get,
    setAppLockPinHash: pinHash.set,
    clearAppLockPinHash: pinHash.clear,
    getAppLockDecoyPinHash: decoyPinHash.get,
    setAppLockDecoyPinHash: decoyPinHash.set,
    clearAppLockDecoyPinHash: decoyPinHash.clear,
    getAppLockBiometricEnabled: async () => (await storage.getItem(keys.appLockBiometricEnabled)) === '1',
    setAppLockBiometricEnabled: (enabled: boolean) =>
      enabled
        ? storage.setItem(keys.appLockBiometricEnabled, '1')
        : storage.deleteItem(keys.appLockBiometricEnabled),

    async getAppLockChange(): Promise<AppLockChange | null> {
      const change = parseJson(await storage.getItem(keys.appLockChange)) as Partial<AppLockChange> | null;
      if (typeof change?.changedAt !== 'number') return null;
      return {
        locked: change.locked === true,
        decoyMode: change.decoyMode === true,
        changedAt: change.changedAt,
      };
    },
    setAppLockChange: (change: AppLockChange) => storage.setItem(keys.appLockChange, JSON.stringify(change)),

    async getDecoyScenarioIds(): Promise<string[] | null> {
      const ids = parseJson(await storage.getItem(keys.decoyScenarioIds));
      return Array.isArray(ids) ? ids : null;
    },
    setDecoyScenarioIds: (ids: string[]) => storage.setItem(keys.decoyScenarioIds, JSON.stringify(ids)),
    clearDecoyScenarioIds: () => storage.deleteItem(keys.decoyScenarioIds),

    getDownloadsFolderUri: downloadsFolder.get,
    setDownloadsFolderUri: downloadsFolder.set,
    clearDownloadsFolderUri: downloadsFolder.clear,
    getLastKnownDisplayName: displayName.get,
    setLastKnownDisplayName: displayName.set,
  };
}

/** For the few entries whose owner uses a format of its own. */
export const secureVault = { getItem, setItem, deleteItem };

export const {
  getAccessToken,
  setAccessToken,
  getRefreshToken,
  setRefreshToken,
  clearTokens,
  isSigningOut,
  setSigningOut,
  getCachedUser,
  setCachedUser,
  clearCachedUser,
  getOrCreateDeviceId,
  getAppLockPinHash,
  setAppLockPinHash,
  clearAppLockPinHash,
  getAppLockDecoyPinHash,
  setAppLockDecoyPinHash,
  clearAppLockDecoyPinHash,
  getAppLockBiometricEnabled,
  setAppLockBiometricEnabled,
  getAppLockChange,
  setAppLockChange,
  getDecoyScenarioIds,
  setDecoyScenarioIds,
  clearDecoyScenarioIds,
  getDownloadsFolderUri,
  setDownloadsFolderUri,
  clearDownloadsFolderUri,
  getLastKnownDisplayName,
  setLastKnownDisplayName,
} = createSecureVault({
  ...secureVault,
  makeRandomId: () => `${Math.random().toString(36).slice(2)}-${Date.now()}`,
});
