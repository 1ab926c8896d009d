import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { create } from 'zustand';
import { sanitizeAccountScope } from '@/core/account-scope';
import { ownUserId, setDecoyMode } from '@/core/this-account';
import { bytesToBase64 } from '@/crypto/encoding';
import { authenticate, isBiometricsAvailable } from '@/platform/biometrics';
import { randomBytes } from '@/platform/random';
import { secureItemsChanged } from '@/platform/secure-store';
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
  /** Whose it is. One from an older version does not tell before the next start. */
  userId?: string;
}

export type PinCheck = 'real' | 'decoy' | 'invalid';

interface AppLockState {
  /** False until the start-up read: until then nobody knows whether the app is locked. */
  isRead: boolean;
  pinEnabled: boolean;
  biometricEnabled: boolean;
  /** The device has biometrics, and somebody is enrolled. */
  biometricAvailable: boolean;
  /** The lock screen lies over the signed-in app. */
  locked: boolean;
  /** Opened with the decoy PIN: every data layer shows decoy data or stays silent. */
  decoyMode: boolean;
  /** When the app was last locked or opened, in whichever tab; 0 for never. */
  changedAt: number;
  bootstrap(): Promise<void>;
  /** For work without screens, which comes before the start-up read or without any. */
  recallDecoyMode(): Promise<void>;
  /** What another tab has done since this one last heard of any. */
  readOtherTabs(): Promise<AppLockChange | null>;
  refreshBiometricAvailability(): Promise<void>;
  setPin(pin: string, decoyPin: string): Promise<void>;
  disablePin(): Promise<void>;
  /** Somebody signs in: the lock is his own from now on, and the former person's waits for its owner. */
  handOver(userId: string): Promise<void>;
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

/** A damaged one is as good as none: the real PIN still opens the app. */
function parseDecoyHash(text: string | null): PinHash | null {
  try {
    return parsePinHash(text);
  } catch {
    return null;
  }
}

/** Null without a PIN, and for a damaged one: it would open to nobody. */
function ownerOf(pin: string | null, signingIn: string): string | null {
  try {
    const record = parsePinHash(pin);
    return record && (record.userId ?? signingIn);
  } catch {
    return null;
  }
}

/** What lies in the secure store for somebody while others use the device. */
interface WaitingLock {
  pin: string;
  decoyPin: string | null;
  biometricEnabled: boolean;
}

const waitingLockOf = (userId: string) => `${sanitizeAccountScope(userId)}__app_lock`;

export const useAppLockStore = create<AppLockState>()((set, get) => {
  let realHash: PinHash | null = null;
  let decoyHash: PinHash | null = null;
  let readFailed = false;

  async function readVault(isStart = true) {
    const [real, decoy, biometricEnabled] = await Promise.all([
      getAppLockPinHash(),
      getAppLockDecoyPinHash(),
      getAppLockBiometricEnabled(),
      isStart && get().refreshBiometricAvailability(), // the lock asks for a fingerprint as soon as it stands
    ]);
    if (isStart) await get().recallDecoyMode();
    realHash = parsePinHash(real);
    decoyHash = parseDecoyHash(decoy);
    const pinEnabled = realHash !== null;
    // After a failed read the cover stays only when there is a PIN, and a sign-in may have lifted it.
    const locked = pinEnabled && ((isStart && !readFailed) || get().locked);
    readFailed = false;
    set({ isRead: true, pinEnabled, biometricEnabled: pinEnabled && biometricEnabled, locked });
    if (isStart && realHash && !realHash.userId)
      await nameOwner(realHash).catch((error) => log('the PIN has no owner yet', { error: String(error) }));
  }

  async function nameOwner(pin: PinHash) {
    const user = await getCachedUser();
    if (user) await setAppLockPinHash(JSON.stringify({ ...pin, userId: user.id }));
  }

  /** The other tabs hear of it, and so does the next process: whoever closes the app opens no real chats by it. */
  function change(to: { locked: boolean; decoyMode: boolean }) {
    const made = { ...to, changedAt: Math.max(Date.now(), get().changedAt + 1) };
    set(made);
    setAppLockChange(made).catch((error) => log('the change was not stored', { error: String(error) }));
  }

  /** Covers the app until the lock can be read: an unreadable lock must not be an open one. */
  async function readOrCover() {
    try {
      await readVault();
    } catch (error) {
      log('reading the lock failed', { error: String(error) });
      if (!readFailed) set({ isRead: true, pinEnabled: true, locked: true });
      readFailed = true;
      setTimeout(() => {
        if (readFailed) void readOrCover();
      }, READ_RETRY_MS);
    }
  }

  // Set or removed in another tab, it counts here from the next absence on.
  secureItemsChanged((name) => {
    if (name !== SecureVaultKeys.appLockPinHash || !get().isRead) return;
    readVault(false).catch((error) => log('the changed lock was not read', { error: String(error) }));
  });

  return {
    isRead: false,
    pinEnabled: false,
    biometricEnabled: false,
    biometricAvailable: false,
    locked: false,
    decoyMode: false,
    changedAt: 0,

    bootstrap: readOrCover,

    async recallDecoyMode() {
      if (get().changedAt > 0) return;
      const [last, pin, token] = await Promise.all([
        getAppLockChange(),
        getAppLockPinHash(),
        getAccessToken(),
      ]);
      if (!last || get().changedAt > 0) return;
      // Without a PIN nothing would lead back to the real chats, and after a sign-out there are none.
      const decoyMode = last.decoyMode && Boolean(pin && token);
      if (decoyMode) await ensureDecoyScenariosSelected(); // whoever asks for them first would draw others
      if (get().changedAt > 0) return;
      set({ decoyMode, changedAt: last.changedAt });
    },

    async readOtherTabs() {
      const last = await getAppLockChange();
      if (!get().isRead || !last || last.changedAt <= get().changedAt) return null;
      await readVault(false); // a tab that slept may not know the PIN that opens it
      return last;
    },

    async refreshBiometricAvailability() {
      set({ biometricAvailable: await isBiometricsAvailable().catch(() => false) });
    },

    async setPin(pin, decoyPin) {
      const decoy = decoyPin.trim();
      const real = { ...(await hashPin(pin)), userId: ownUserId() ?? undefined };
      const harmless = decoy ? await hashPin(decoy) : null;
      // Without a PIN the decoy PIN opens nothing, so a failure between the two leaves the app as it was.
      await (harmless ? setAppLockDecoyPinHash(JSON.stringify(harmless)) : clearAppLockDecoyPinHash());
      await setAppLockPinHash(JSON.stringify(real));
      readFailed = false;
      realHash = real;
      decoyHash = harmless;
      set({ pinEnabled: true });
    },

    async disablePin() {
      await get().setBiometricEnabled(false);
      await clearAppLockPinHash(); // a PIN that is still stored must go on opening the app
      readFailed = false;
      realHash = null;
      decoyHash = null;
      set({ pinEnabled: false });
      await clearAppLockDecoyPinHash();
    },

    async handOver(userId) {
      const reading = Promise.all([
        getAppLockPinHash(),
        getAppLockDecoyPinHash(),
        getAppLockBiometricEnabled(),
        secureVault.getItem(waitingLockOf(userId)),
      ]);
      const read = await reading.catch((error) => log('the lock stays', { error: String(error) }));
      if (!read) return;
      const [pin, decoyPin, biometricEnabled, waiting] = read;
      const owner = ownerOf(pin, userId);
      if (owner !== userId) {
        if (owner) {
          const left: WaitingLock = { pin: pin!, decoyPin, biometricEnabled };
          await secureVault.setItem(waitingLockOf(owner), JSON.stringify(left));
        }
        await get().disablePin();
        const own = parseJson(waiting) as WaitingLock | null;
        if (own?.decoyPin) await setAppLockDecoyPinHash(own.decoyPin);
        if (own?.biometricEnabled) await setAppLockBiometricEnabled(true);
        if (own) await setAppLockPinHash(own.pin); // last: without it the others open nothing
      }
      await readVault(false);
      await secureVault.deleteItem(waitingLockOf(userId)); // what a sign-in that was cut short has left is older
    },

    async setBiometricEnabled(biometricEnabled) {
      await setAppLockBiometricEnabled(biometricEnabled);
      set({ biometricEnabled });
    },

    async checkPin(pin) {
      if (!realHash) return 'invalid';
      if (await verifyPinHash(pin, realHash)) return 'real'; // first: an equal decoy PIN never wins
      return decoyHash && (await verifyPinHash(pin, decoyHash)) ? 'decoy' : 'invalid';
    },

    authenticateWithBiometrics: () => authenticate('Разблокировать Kestrup', 'Отмена').catch(() => false),

    lock() {
      const { pinEnabled, biometricEnabled, locked, decoyMode } = get();
      if ((pinEnabled || biometricEnabled) && !locked) change({ locked: true, decoyMode });
    },
    unlock: () => change({ locked: false, decoyMode: false }),
    enterDecoyMode: () => change({ locked: false, decoyMode: true }),
  };
});

useAppLockStore.subscribe(({ decoyMode }) => setDecoyMode(decoyMode));
