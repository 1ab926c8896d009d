import { perAccount } from '@/core/account-store';
import { ApiError } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { onChannelEvent, onServerEventAlways } from '@/session/server-events';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { type AccountClient, createAccountClient } from './account-client';
import { ensureDeviceRegistered } from './device-registration';
import type { SealedKeyEnvelope } from './envelopes';
import {
  decryptKeyEnvelope,
  encryptKeyForDevices,
  newVersionedKey,
  type PublicDevice,
} from './key-envelopes';
import { getOrCreateDeviceIdentity, withKeyLock } from './key-store';
import {
  type AccountKeyArchive,
  deleteStoredPasswordKey,
  hasSessionPasswordKey,
  openAccountKey,
  type PasswordKdf,
  restorePasswordKey,
  sealAccountKey,
  sessionPasswordKey,
} from './password-keys';
import { readStoredKey, type VersionedKey, writeStoredKey } from './stored-keys';

/**
 * The key shared by all devices of a user. It encrypts the user's notes about others and the backup of the
 * chat keys. The server passes it on from device to device and keeps a copy encrypted with the password.
 */
export type AccountKey = VersionedKey;

export interface PasswordBackupStatus {
  /** The server supports password backups. */
  supported: boolean;
  /** A backup exists. */
  enabled: boolean;
}

interface AccountDevice extends PublicDevice {
  /** The device has the current version. */
  holds: boolean;
}

interface AccountKeyState {
  enabled: boolean;
  /** Null until a device has created the first version. */
  keyVersion: number | null;
  keyId: string | null;
  /** The current version, encrypted for this device. */
  envelope: string | null;
  /** Verifies the envelope, even if its sender has signed out since. Null for some old ones. */
  senderSigningPublicKey?: string | null;
  devices: AccountDevice[];
}

/** The server's record; `archive` is null until a device has stored one. */
interface PasswordArchive {
  kdf: PasswordKdf;
  archive: AccountKeyArchive | null;
}

const log = createDevLogger('account-key');

const STATE_LIFETIME_MS = 600_000;
/** Used after the key was requested from other devices: no event reports their response. */
const WAITING_STATE_LIFETIME_MS = 5000;
const REQUEST_INTERVAL_MS = 60_000;
const STORE_ID = 'account';

let areArchivesUnsupported = false;

let renewBackups: (key: AccountKey) => Promise<void> = async () => {};

/**
 * Sets the function that re-encrypts the chat key backups with a new account key: the old key may be lost.
 */
export function setBackupRenewal(renew: typeof renewBackups) {
  renewBackups = renew;
}

interface Memory {
  state: { value: AccountKeyState | null; at: number } | null;
  /** When the key was last requested from other devices. */
  lastRequestAt: number;
  /** The archived key, and the salt of the password it is encrypted with. */
  archivedKey: { kid: string; salt: string } | null;
  runningUpload: Promise<void> | null;
}

const accountMemory = perAccount<Memory>(() => ({
  state: null,
  lastRequestAt: 0,
  archivedKey: null,
  runningUpload: null,
}));

/** An operation with the memory of the account it was started for. */
interface KeyOperation {
  account: AccountClient;
  memory: Memory;
  userId: string;
}

function startOperation(): KeyOperation | null {
  const account = createAccountClient();
  return account.userId ? { account, memory: accountMemory(), userId: account.userId } : null;
}

async function lookUpState(
  { account, memory }: KeyOperation,
  { force = false } = {},
): Promise<AccountKeyState | null> {
  const hasRecentRequest = !isOver(memory.lastRequestAt, REQUEST_INTERVAL_MS);
  const lifetime = hasRecentRequest ? WAITING_STATE_LIFETIME_MS : STATE_LIFETIME_MS;
  if (!force && memory.state && !isOver(memory.state.at, lifetime)) return memory.state.value;
  const { deviceId } = await ensureDeviceRegistered();
  let value: AccountKeyState | null = null;
  try {
    value = await account.get<AccountKeyState>(apiPath`/devices/account-key?deviceId=${deviceId}`);
  } catch (error) {
    if (!isStatus(error, 404)) throw error; // 404: the server does not support account keys
  }
  memory.state = { value, at: Date.now() };
  return value;
}

const isStatus = (error: unknown, status: number) => error instanceof ApiError && error.status === status;

/** Returns null while no key is available. Rejects if that is unknown because a request has failed. */
export async function getAccountKey(): Promise<AccountKey | null> {
  const operation = startOperation();
  return operation && withKeyLock('e2e_account', () => findAccountKey(operation));
}

async function findAccountKey(operation: KeyOperation): Promise<AccountKey | null> {
  await restorePasswordKey();
  const state = await lookUpState(operation);
  if (!state?.enabled) return null;
  if (state.keyVersion === null) {
    const { status } = await decryptArchive(operation);
    return status === 'unknown' ? null : createKeyVersion(operation, 1, state);
  }

  const stored = await readStoredKey(STORE_ID, state.keyVersion);
  if (stored && stored.kid === state.keyId) {
    shareWithDevices(operation, stored, state);
    void syncArchive(operation, stored);
    return stored;
  }
  const received = await decryptOwnEnvelope(operation, state);
  if (received) {
    await writeStoredKey(operation.account, STORE_ID, received);
    void syncArchive(operation, received);
    return received;
  }
  if (hasSessionPasswordKey()) {
    const archive = await decryptArchive(operation).catch(async (error) => {
      await requestKeyFromOtherDevices(operation);
      throw error;
    });
    if (archive.key?.keyVersion === state.keyVersion && archive.key.kid === state.keyId) {
      shareWithDevices(operation, archive.key, state);
      return archive.key;
    }
    // An archive that could not be read may hold the only copy, so no new key replaces it.
    const confirmedState = archive.status === 'unknown' ? null : await confirmLoss(operation, state);
    if (confirmedState) return createKeyVersion(operation, state.keyVersion + 1, confirmedState);
  }
  await requestKeyFromOtherDevices(operation);
  return null;
}

async function decryptOwnEnvelope(
  { userId }: KeyOperation,
  state: AccountKeyState,
): Promise<AccountKey | null> {
  const { keyVersion, keyId, envelope, senderSigningPublicKey, devices } = state;
  if (!envelope || !keyVersion || !keyId) return null;
  try {
    const { deviceId } = await ensureDeviceRegistered();
    const context = { conversationId: `account:${userId}`, keyVersion, keyId, recipientDeviceId: deviceId };
    const { sd } = JSON.parse(envelope) as SealedKeyEnvelope;
    const senders = senderSigningPublicKey
      ? [{ deviceId: sd, signingPublicKey: senderSigningPublicKey }]
      : devices;
    return await decryptKeyEnvelope(envelope, context, await getOrCreateDeviceIdentity(), senders);
  } catch (error) {
    log('the envelope could not be decrypted', { error: String(error) });
    return null;
  }
}

/**
 * Returns the state if no other device holds the key, otherwise null. Queries the server again, because a
 * device may have received the key since the last response.
 */
async function confirmLoss(
  operation: KeyOperation,
  { keyId }: AccountKeyState,
): Promise<AccountKeyState | null> {
  const { deviceId } = await ensureDeviceRegistered();
  const state = await lookUpState(operation, { force: true }).catch(() => null);
  if (state?.keyId !== keyId) return null;
  return isOnOtherDevice(state, deviceId) ? null : state;
}

const isOnOtherDevice = ({ devices }: AccountKeyState, deviceId: string) =>
  devices.some((device) => device.holds && device.deviceId !== deviceId);

async function requestKeyFromOtherDevices({ account, memory }: KeyOperation): Promise<void> {
  if (!isOver(memory.lastRequestAt, REQUEST_INTERVAL_MS)) return;
  memory.lastRequestAt = Date.now();
  const { deviceId } = await ensureDeviceRegistered();
  memory.state = null;
  account
    .post('/devices/account-key/request', { deviceId })
    .catch((error) => log('requesting the key from other devices failed', { error: String(error) }));
}

/** Reuses a key of this version that the server has lost: existing notes and backups need it. */
async function createKeyVersion(
  operation: KeyOperation,
  keyVersion: number,
  state: AccountKeyState,
): Promise<AccountKey | null> {
  const key = (await readStoredKey(STORE_ID, keyVersion)) ?? newVersionedKey(keyVersion);
  try {
    await postEnvelopes(operation, key, state.devices);
  } catch (error) {
    if (!isStatus(error, 409)) throw error;
    operation.memory.state = null; // another device was faster: use its key
    return null;
  }
  await writeStoredKey(operation.account, STORE_ID, key);
  operation.memory.state = null;
  operation.memory.archivedKey = null; // the server may have lost the archive, too
  void syncArchive(operation, key);
  return key;
}

async function postEnvelopes({ account, userId }: KeyOperation, key: AccountKey, devices: AccountDevice[]) {
  const envelopes = await encryptKeyForDevices(`account:${userId}`, key, devices);
  const { keyVersion, kid } = key;
  await account.post('/devices/account-key/envelopes', { keyVersion, keyId: kid, envelopes });
}

/** Runs in the background. */
function shareWithDevices(operation: KeyOperation, key: AccountKey, state: AccountKeyState) {
  const devicesWithoutKey = state.devices.filter((device) => !device.holds);
  if (devicesWithoutKey.length === 0) return;
  for (const device of devicesWithoutKey) device.holds = true; // keeps the next caller from doing it again
  postEnvelopes(operation, key, devicesWithoutKey)
    .catch((error) => log('sharing the key with other devices failed', { error: String(error) }))
    .finally(() => {
      operation.memory.state = null;
    });
}

/** Returns null if the server keeps no archives; rejects if the request fails. */
async function readArchive({ account }: KeyOperation): Promise<PasswordArchive | null> {
  if (areArchivesUnsupported) return null;
  try {
    return (await account.get<{ current: PasswordArchive | null }>('/account-keys/archive')).current;
  } catch (error) {
    if (!isStatus(error, 404)) throw error;
    areArchivesUnsupported = true;
    return null;
  }
}

/**
 * "absent": there is no archive. "unreadable": the right password does not decrypt it. "unknown": its password
 * is not known on this device.
 */
type ArchiveResult =
  { status: 'decrypted'; key: AccountKey } | { status: 'absent' | 'unreadable' | 'unknown'; key?: undefined };

async function decryptArchive(operation: KeyOperation, encKey?: Uint8Array): Promise<ArchiveResult> {
  const current = await readArchive(operation);
  if (!current?.archive) return { status: 'absent' };
  const passwordKey = encKey ?? sessionPasswordKey(current.kdf.salt);
  if (!passwordKey) return { status: 'unknown' };
  const { keyVersion, keyId } = current.archive;
  const bytes = openAccountKey(passwordKey, operation.userId, current.archive);
  if (!bytes) return { status: 'unreadable' };
  const key = { keyVersion, kid: keyId, key: bytes };
  await writeStoredKey(operation.account, STORE_ID, key);
  return { status: 'decrypted', key };
}

/**
 * Returns whether the key is archived with the current password. A password change may delete the archive.
 */
const isArchived = ({ archivedKey }: Memory, { kid }: AccountKey) =>
  archivedKey?.kid === kid && sessionPasswordKey(archivedKey.salt) !== null;

/** Archives the key unless that is already done. Never rejects. */
function syncArchive(operation: KeyOperation, key: AccountKey): Promise<void> {
  const { memory } = operation;
  if (!hasSessionPasswordKey() || isArchived(memory, key)) return Promise.resolve();
  memory.runningUpload ??= uploadArchive(operation, key)
    .catch((error) => log('writing the archive failed', { error: String(error) }))
    .finally(() => {
      memory.runningUpload = null;
    });
  return memory.runningUpload;
}

async function uploadArchive(operation: KeyOperation, key: AccountKey): Promise<void> {
  const { account, memory, userId } = operation;
  const current = await readArchive(operation);
  if (!current) return deleteStoredPasswordKey(); // without archives, the password key is not needed
  const passwordKey = sessionPasswordKey(current.kdf.salt);
  if (!passwordKey) return;
  const { archive: stored } = current;
  // Another device may have archived the key with the previous password.
  const isUpToDate = stored?.keyId === key.kid && openAccountKey(passwordKey, userId, stored) !== null;
  if (!isUpToDate) {
    if (stored && stored.keyVersion > key.keyVersion) return; // never replace a newer key
    const encryptedArchive = sealAccountKey(passwordKey, userId, key);
    // This may be the only copy of the older key, which existing notes and backups still need.
    if (stored && stored.keyVersion < key.keyVersion) {
      const { keyVersion, keyId: kid } = stored;
      const olderKey = openAccountKey(passwordKey, userId, stored);
      if (olderKey) await writeStoredKey(account, STORE_ID, { keyVersion, kid, key: olderKey });
    }
    await account.put('/account-keys/archive', encryptedArchive);
  }
  if (key.keyVersion > 1) await renewBackups(key);
  // Only now: if a step above fails, the next caller repeats them all, or the next app start does, which
  // needs the stored password key.
  memory.archivedKey = { kid: key.kid, salt: current.kdf.salt };
  await deleteStoredPasswordKey();
}

/**
 * Returns the key with this id: the current one, or one kept on this device. Rejects if none matches and the
 * current key is unavailable.
 */
export async function getAccountKeyById(kid: string): Promise<AccountKey | null> {
  const current = await getAccountKey().catch(() => null);
  if (current?.kid === kid) return current;
  // Another tab may already have stored the next version.
  const newestVersion = (current?.keyVersion ?? 1) + 1;
  for (let keyVersion = newestVersion; keyVersion > 0; keyVersion--) {
    const stored = await readStoredKey(STORE_ID, keyVersion);
    if (stored?.kid === kid) return stored;
  }
  if (!current) throw new Error('the account key is missing');
  return null;
}

export async function getAccountKeyVersion(keyVersion: number): Promise<AccountKey | null> {
  const stored = await readStoredKey(STORE_ID, keyVersion);
  if (stored) return stored;
  const current = await getAccountKey();
  return current?.keyVersion === keyVersion ? current : null;
}

/**
 * Decrypts the archive with the key of an entered password, and stores the account key on this device. Returns
 * null if there is no archive or the password is wrong. Rejects if the request fails.
 */
export async function restoreAccountKey(encKey: Uint8Array): Promise<AccountKey | null> {
  const operation = startOperation();
  const archive = operation && (await decryptArchive(operation, encKey));
  return archive?.key ?? null;
}

/** Rejects if the request fails. */
export async function getPasswordBackupStatus(): Promise<PasswordBackupStatus> {
  const operation = startOperation();
  const current = operation && (await readArchive(operation));
  return { supported: Boolean(current) || !areArchivesUnsupported, enabled: Boolean(current?.archive) };
}

/** Waits until no backup is due or in progress. Never rejects. */
export async function waitForPasswordBackup(): Promise<void> {
  await getAccountKey().catch((error) =>
    log('loading the key to back it up failed', { error: String(error) }),
  );
  await accountMemory().runningUpload;
}

/** Returns true if the archive holds the current key afterwards. */
export async function backUpAccountKeyNow(): Promise<boolean> {
  const operation = startOperation();
  const key = operation && (await getAccountKey().catch(() => null));
  if (!key) return false;
  await operation.memory.runningUpload; // a running upload may have started before the password was known
  operation.memory.archivedKey = null;
  await syncArchive(operation, key);
  return isArchived(operation.memory, key);
}

/**
 * Returns true if only another device can provide the key: after a password reset there is no archive.
 * Rejects if a request fails.
 */
export async function isAccountKeyElsewhere(): Promise<boolean> {
  const operation = startOperation();
  if (!operation || (await getAccountKey())) return false;
  const { deviceId } = await ensureDeviceRegistered();
  const [state, current] = await Promise.all([
    lookUpState(operation, { force: true }),
    readArchive(operation),
  ]);
  const isArchiveMissing = current !== null && !current.archive;
  return isArchiveMissing && state !== null && isOnOtherDevice(state, deviceId);
}

/**
 * Call it when another device of this user lacks the key, or when a device that held it was removed. Never
 * rejects.
 */
export async function serviceAccountKeyRequest(): Promise<void> {
  accountMemory().state = null;
  await getAccountKey().catch((error) => log('loading the key to share it failed', { error: String(error) }));
}

onServerEventAlways('account.key_needed', serviceAccountKeyRequest);
onChannelEvent('connected', serviceAccountKeyRequest); // the event may have been missed
