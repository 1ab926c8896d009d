import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { create } from 'zustand';
import { sanitizeAccountScope } from '@/core/account-scope';
import { ownUserId, setDecoyMode } from '@/core/current-account';
import { bytesToBase64 } from '@/crypto/encoding';
import { authenticate, isBiometricsAvailable } from '@/platform/biometrics';
import { randomBytes } from '@/platform/random';
import { onSecureItemChange } from '@/platform/secure-store';
import { ensureDecoyScenariosSelected } from '@/session/decoy-data';
import {
  type AppLockChange,
  clearAppLockDecoyPinHash,
  clearAppLockPinHash,
  getAccessToken,
  getAppLockBiometricEnabled,
  getAppLockChange,
  getAppLockDecoyPinHash,
  getAppLockPinHash,
  getCachedUser,
  SecureVaultKeys,
  secureVault,
  setAppLockBiometricEnabled,
  setAppLockChange,
  setAppLockDecoyPinHash,
  setAppLockPinHash,
} from '@/session/secure-vault';
import { createDevLogger } from '@/tools/dev-logger';
import { parseJson } from '@/tools/parse-json';

const log = createDevLogger('app-lock-store');

export const PIN_LENGTH = 4;
const READ_RETRY_MS = 2000;

export interface PinHash {
  /** 16 random bytes as base64. */
  salt: string;
  hash: string;
  /** Owner of the PIN. Unknown for a PIN from an older version until the next start. */
  userId?: string;
}

export type PinCheck = 'real' | 'decoy' | 'invalid';

interface AppLockState {
  /** False until the start-up read; until then it is unknown whether the app is locked. */
  isRead: boolean;
  pinEnabled: boolean;
  biometricEnabled: boolean;
  /** The device has biometrics, and the user is enrolled. */
  biometricAvailable: boolean;
  /** The lock screen covers the signed-in app. */
  locked: boolean;
  /** Unlocked with the decoy PIN: every data layer returns decoy data or stays silent. */
  decoyMode: boolean;
  /** When the app was last locked or unlocked, in any tab; 0 for never. */
  changedAt: number;
  bootstrap(): Promise<void>;
  /** For background work, which runs before the start-up read or without it. */
  restoreDecoyMode(): Promise<void>;
  /** Returns what another tab has changed since this tab last checked. */
  readChangesFromOtherTabs(): Promise<AppLockChange | null>;
  refreshBiometricAvailability(): Promise<void>;
  setPin(pin: string, decoyPin: string): Promise<void>;
  disablePin(): Promise<void>;
  /** Switches to the lock of the user signing in, and sets the previous user's aside for their return. */
  switchUser(userId: string): Promise<void>;
  setBiometricEnabled(enabled: boolean): Promise<void>;
  checkPin(pin: string): Promise<PinCheck>;
  authenticateWithBiometrics(): Promise<boolean>;
  lock(): void;
  unlock(): void;
  enterDecoyMode(): void;
}

export async function hashPin(pin: string, salt = bytesToBase64(randomBytes(16))): Promise<PinHash> {
  return { salt, hash: bytesToBase64(sha256(utf8ToBytes(`${salt}:${pin}`))) };
}

export async function verifyPinHash(pin: string, record: PinHash): Promise<boolean> {
  return (await hashPin(pin, record.salt)).hash === record.hash;
}

function parsePinHash(text: string | null): PinHash | null {
  if (!text) return null;
  const record = JSON.parse(text);
  if (typeof record?.salt !== 'string' || typeof record.hash !== 'string')
    throw new Error('not a PIN record');
  return record;
}

/** Treats a damaged decoy PIN as missing: the real PIN still unlocks the app. */
function parseDecoyHash(text: string | null): PinHash | null {
  try {
    return parsePinHash(text);
  } catch {
    return null;
  }
}

/**
 * Returns null without a PIN, or for a damaged one, which no one could unlock. A PIN without a stored owner
 * belongs to the user signing in.
 */
function findPinOwner(pin: string | null, newUserId: string): string | null {
  try {
    const record = parsePinHash(pin);
    return record && (record.userId ?? newUserId);
  } catch {
    return null;
  }
}

/** A user's lock, kept in the secure store while other users use the device. */
interface StoredLock {
  pin: string;
  decoyPin: string | null;
  biometricEnabled: boolean;
}

const storedLockKey = (userId: string) => `${sanitizeAccountScope(userId)}__app_lock`;

export const useAppLockStore = create<AppLockState>()((set, get) => {
  let realHash: PinHash | null = null;
  let decoyHash: PinHash | null = null;
  let readFailed = false;

  async function readVault({ isStart }: { isStart: boolean }) {
    const [real, decoy, biometricEnabled] = await Promise.all([
      getAppLockPinHash(),
      getAppLockDecoyPinHash(),
      getAppLockBiometricEnabled(),
      // The lock screen asks for a fingerprint as soon as it appears.
      isStart && get().refreshBiometricAvailability(),
    ]);
    if (isStart) await get().restoreDecoyMode();
    realHash = parsePinHash(real);
    decoyHash = parseDecoyHash(decoy);
    const pinEnabled = realHash !== null;
    // After a failed read, the cover stays only if there is a PIN and no sign-in has lifted it.
    const isFirstRead = isStart && !readFailed;
    const locked = pinEnabled && (isFirstRead || get().locked);
    readFailed = false;
    set({ isRead: true, pinEnabled, biometricEnabled: pinEnabled && biometricEnabled, locked });
    if (isStart && realHash && !realHash.userId)
      await storeOwner(realHash).catch((error) =>
        log('storing the owner of the PIN failed', { error: String(error) }),
      );
  }

  async function storeOwner(pin: PinHash) {
    const user = await getCachedUser();
    if (user) await setAppLockPinHash(JSON.stringify({ ...pin, userId: user.id }));
  }

  /** Also stores it for other tabs and the next start: closing the app must never reveal the real chats. */
  function setLockState(state: { locked: boolean; decoyMode: boolean }) {
    const lockChange = { ...state, changedAt: Math.max(Date.now(), get().changedAt + 1) };
    set(lockChange);
    setAppLockChange(lockChange).catch((error) =>
      log('storing the lock state failed', { error: String(error) }),
    );
  }

  /** Covers the app until the lock can be read: an unreadable lock must not count as unlocked. */
  async function readVaultOrLock() {
    try {
      await readVault({ isStart: true });
    } catch (error) {
      log('reading the lock failed', { error: String(error) });
      if (!readFailed) set({ isRead: true, pinEnabled: true, locked: true });
      readFailed = true;
      setTimeout(() => {
        if (readFailed) void readVaultOrLock();
      }, READ_RETRY_MS);
    }
  }

  // A PIN set or removed in another tab applies here from the next time the user leaves the app.
  onSecureItemChange((name) => {
    if (name !== SecureVaultKeys.appLockPinHash || !get().isRead) return;
    readVault({ isStart: false }).catch((error) =>
      log('reading the changed lock failed', { error: String(error) }),
    );
  });

  return {
    isRead: false,
    pinEnabled: false,
    biometricEnabled: false,
    biometricAvailable: false,
    locked: false,
    decoyMode: false,
    changedAt: 0,

    bootstrap: readVaultOrLock,

    async restoreDecoyMode() {
      if (get().changedAt > 0) return;
      const [lastChange, pin, token] = await Promise.all([
        getAppLockChange(),
        getAppLockPinHash(),
        getAccessToken(),
      ]);
      if (!lastChange || get().changedAt > 0) return;
      // Without a PIN there is no way back to the real chats, and after a sign-out there are none.
      const decoyMode = lastChange.decoyMode && Boolean(pin && token);
      // Otherwise the first access would select other decoy chats than before the restart.
      if (decoyMode) await ensureDecoyScenariosSelected();
      if (get().changedAt > 0) return;
      set({ decoyMode, changedAt: lastChange.changedAt });
    },

    async readChangesFromOtherTabs() {
      const lastChange = await getAppLockChange();
      if (!get().isRead || !lastChange || lastChange.changedAt <= get().changedAt) return null;
      await readVault({ isStart: false }); // a tab that slept may not know the current PIN
      return lastChange;
    },

    async refreshBiometricAvailability() {
      set({ biometricAvailable: await isBiometricsAvailable().catch(() => false) });
    },

    async setPin(pin, decoyPin) {
      const decoy = decoyPin.trim();
      const real = { ...(await hashPin(pin)), userId: ownUserId() ?? undefined };
      const decoyRecord = decoy ? await hashPin(decoy) : null;
      // The decoy PIN does nothing without a PIN: a failure between the two writes changes nothing.
      await (decoyRecord ? setAppLockDecoyPinHash(JSON.stringify(decoyRecord)) : clearAppLockDecoyPinHash());
      await setAppLockPinHash(JSON.stringify(real));
      readFailed = false;
      realHash = real;
      decoyHash = decoyRecord;
      set({ pinEnabled: true });
    },

    async disablePin() {
      await get().setBiometricEnabled(false);
      await clearAppLockPinHash(); // if this fails, the stored PIN must keep unlocking the app
      readFailed = false;
      realHash = null;
      decoyHash = null;
      set({ pinEnabled: false });
      await clearAppLockDecoyPinHash();
    },

    async switchUser(userId) {
      const readValues = Promise.all([
        getAppLockPinHash(),
        getAppLockDecoyPinHash(),
        getAppLockBiometricEnabled(),
        secureVault.getItem(storedLockKey(userId)),
      ]);
      const values = await readValues.catch((error) =>
        log('reading the lock failed, it stays unchanged', { error: String(error) }),
      );
      if (!values) return;
      const [pin, decoyPin, biometricEnabled, storedLock] = values;
      const owner = findPinOwner(pin, userId);
      if (owner !== userId) {
        if (owner) {
          const previousLock: StoredLock = { pin: pin!, decoyPin, biometricEnabled };
          await secureVault.setItem(storedLockKey(owner), JSON.stringify(previousLock));
        }
        await get().disablePin();
        const userLock = parseJson(storedLock) as StoredLock | null;
        if (userLock?.decoyPin) await setAppLockDecoyPinHash(userLock.decoyPin);
        if (userLock?.biometricEnabled) await setAppLockBiometricEnabled(true);
        // Last: the other values have no effect without it.
        if (userLock) await setAppLockPinHash(userLock.pin);
      }
      await readVault({ isStart: false });
      await secureVault.deleteItem(storedLockKey(userId)); // anything left by an interrupted sign-in is older
    },

    async setBiometricEnabled(biometricEnabled) {
      await setAppLockBiometricEnabled(biometricEnabled);
      set({ biometricEnabled });
    },

    async checkPin(pin) {
      if (!realHash) return 'invalid';
      if (await verifyPinHash(pin, realHash)) return 'real'; // first: an identical decoy PIN never wins
      if (decoyHash && (await verifyPinHash(pin, decoyHash))) return 'decoy';
      return 'invalid';
    },

    authenticateWithBiometrics: () => authenticate('Разблокировать Kestrup', 'Отмена').catch(() => false),

    lock() {
      const { pinEnabled, biometricEnabled, locked, decoyMode } = get();
      if ((pinEnabled || biometricEnabled) && !locked) setLockState({ locked: true, decoyMode });
    },
    unlock: () => setLockState({ locked: false, decoyMode: false }),
    enterDecoyMode: () => setLockState({ locked: false, decoyMode: true }),
  };
});

useAppLockStore.subscribe(({ decoyMode }) => setDecoyMode(decoyMode));
