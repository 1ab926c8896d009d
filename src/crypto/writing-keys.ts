/** Chooses and creates the keys for writing in a chat, and shares them with devices that lack them. */
import { ApiError } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { onServerEventAlways } from '@/session/server-events';
import { createDevLogger } from '@/tools/dev-logger';
import { type AccountClient, createAccountClient } from './account-client';
import {
  announceKeys,
  type ChatKey,
  delayKeyRequest,
  getChatKey,
  getKeyForWriting,
  getStoreId,
  pullEnvelopes,
  shouldReplaceKey,
  storeKey,
} from './chat-keys';
import {
  cacheNewKeyVersion,
  type E2eState,
  isEncryptionRequired,
  lookUpE2eState,
  type MemberDevice,
} from './e2e-state';
import { type DeviceEnvelope, encryptKeyForDevices, newVersionedKey } from './key-envelopes';
import { withKeyLock } from './key-store';
import { readStoredKey } from './stored-keys';

const log = createDevLogger('writing-keys');

const MAX_ATTEMPTS = 3;
/** 409 and 400: another device created the version. 403: a device listed in the state was removed. */
const LOST_RACE_STATUSES = [409, 400, 403];
const ENVELOPES_PER_REQUEST = 200;
/** More would keep a phone busy for seconds, each time the state is requested while the user types. */
const MAX_PREPARED_ENVELOPES = 20;

export class E2eKeyUnavailableError extends Error {
  override name = 'E2eKeyUnavailableError';
  constructor() {
    super('Ключ шифрования этого чата ещё не получен. Попробуйте через минуту.');
  }
}

/** What the server reports about the keys of one slot. */
interface KeySlotState extends Pick<E2eState, 'keyVersion' | 'devices'> {
  /** Absent if the server reports only the version. */
  keyId?: string | null;
  rotationNeeded?: boolean;
}

interface KeySlot {
  name: string;
  /** Prefix of the lock that is held while the key for writing is chosen or created. */
  lockPrefix: string;
  /** Returns null for a chat without such keys. */
  readState(
    account: AccountClient,
    conversationId: string,
    options: { force: boolean },
  ): Promise<KeySlotState | null>;
  envelopesPath(conversationId: string): string;
  activatePath(conversationId: string): string;
}

const MESSAGE_KEYS: KeySlot = {
  name: '',
  lockPrefix: 'e2e_send_',
  async readState(account, id, options) {
    const state = await lookUpE2eState(account, id, options);
    return state && (state.keyVersion !== null || state.eligible) ? state : null;
  },
  envelopesPath: (id) => apiPath`/conversations/${id}/key-envelopes`,
  activatePath: (id) => apiPath`/conversations/${id}/e2e/activate`,
};

const META_KEYS: KeySlot = {
  name: 'meta',
  lockPrefix: 'e2e_meta_',
  readState: (account, id) => account.get<KeySlotState>(apiPath`/conversations/${id}/e2e/slot/meta`),
  envelopesPath: (id) => apiPath`/conversations/${id}/e2e/slot/meta/envelopes`,
  activatePath: (id) => apiPath`/conversations/${id}/e2e/slot/meta/activate`,
};

async function postKey(
  account: AccountClient,
  conversationId: string,
  keySlot: KeySlot,
  key: ChatKey,
  envelopes: DeviceEnvelope[],
): Promise<void> {
  for (let start = 0; start < envelopes.length; start += ENVELOPES_PER_REQUEST) {
    await account.post(keySlot.envelopesPath(conversationId), {
      keyVersion: key.keyVersion,
      keyId: key.kid,
      envelopes: envelopes.slice(start, start + ENVELOPES_PER_REQUEST),
    });
  }
}

async function createNextKey(conversationId: string, { keyVersion, devices }: KeySlotState) {
  const key = newVersionedKey((keyVersion ?? 0) + 1);
  return { key, envelopes: await encryptKeyForDevices(conversationId, key, devices) };
}

/** Keys created in advance that have not been shared yet, by the state that requires them. */
const preparedKeys = new WeakMap<KeySlotState, ReturnType<typeof createNextKey>>();

/** Returns null if another device was faster or the members have changed: start again with a new state. */
async function activateNextVersion(
  account: AccountClient,
  conversationId: string,
  keySlot: KeySlot,
  state: KeySlotState,
): Promise<ChatKey | null> {
  const { key, envelopes } = await (preparedKeys.get(state) ?? createNextKey(conversationId, state));
  const { keyVersion } = key;
  try {
    await postKey(account, conversationId, keySlot, key, envelopes);
    await account.post(keySlot.activatePath(conversationId), { keyVersion, keyId: key.kid });
  } catch (error) {
    if (error instanceof ApiError && LOST_RACE_STATUSES.includes(error.status)) return null;
    throw error;
  }
  await storeKey(account, conversationId, keySlot.name, key);
  if (keySlot === MESSAGE_KEYS) {
    cacheNewKeyVersion(conversationId, keyVersion, key.kid);
    announceKeys(conversationId);
  }
  return key;
}

/** Sends devices the versions they lack, as far as this device has them. Never rejects. */
async function shareMissingVersions(
  account: AccountClient,
  conversationId: string,
  keySlot: KeySlot,
  devices: MemberDevice[],
): Promise<void> {
  for (const keyVersion of new Set(devices.flatMap(({ missingVersions }) => missingVersions))) {
    let recipients: MemberDevice[] = [];
    try {
      const key = await readStoredKey(getStoreId(conversationId, keySlot.name), keyVersion);
      if (!key) continue; // once this device has the key, its next message shares it
      recipients = devices.filter(({ missingVersions }) => missingVersions.includes(keyVersion));
      if (recipients.length === 0) continue;
      // The state is cached: the next message must not send these versions again.
      for (const device of recipients) {
        device.missingVersions = device.missingVersions.filter((version) => version !== keyVersion);
      }
      const envelopes = await encryptKeyForDevices(conversationId, key, recipients);
      await postKey(account, conversationId, keySlot, key, envelopes);
    } catch (error) {
      for (const device of recipients) device.missingVersions = [...device.missingVersions, keyVersion];
      log('sharing a key failed', { conversationId, keyVersion, error: String(error) });
    }
  }
}

/**
 * Returns the key to write with. Creates the first version, or the next one if the server requests it or the
 * active key is unavailable: otherwise any member could block a chat.
 */
function ensureKey(
  account: AccountClient,
  conversationId: string,
  keySlot: KeySlot,
): Promise<ChatKey | null> {
  return withKeyLock(keySlot.lockPrefix + conversationId, async () => {
    let isReplacing = false;
    for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
      const state = await keySlot.readState(account, conversationId, { force: attempt > 0 });
      if (!state) return null;
      const { keyVersion, keyId, rotationNeeded, devices } = state;
      if (keyVersion !== null && !rotationNeeded) {
        const key = await getKeyForWriting(account, conversationId, keyVersion, keySlot.name);
        const isActiveKey = key !== null && (keyId === undefined || key.kid === keyId);
        if (isActiveKey) {
          void shareMissingVersions(account, conversationId, keySlot, devices);
          return key;
        }
        if (key) {
          // This device has a different key of the same version, so it fetches the active one.
          await pullEnvelopes(account, conversationId);
          continue;
        }
        isReplacing ||= shouldReplaceKey(conversationId, keyVersion, keySlot.name);
        if (!isReplacing) break;
      }
      const created = await activateNextVersion(account, conversationId, keySlot, state);
      if (created) return created;
    }
    throw new E2eKeyUnavailableError();
  });
}

/** Returns the key for a new message, or null for a chat without end-to-end encryption. */
export const ensureSendKey = (conversationId: string): Promise<ChatKey | null> =>
  ensureKey(createAccountClient(), conversationId, MESSAGE_KEYS);

/** Returns the key for titles and descriptions, or null as in `ensureSendKey`. */
export async function ensureMetaKey(conversationId: string): Promise<ChatKey | null> {
  const account = createAccountClient();
  if (await isChatEndToEnd(conversationId)) return ensureKey(account, conversationId, META_KEYS);
  if (await isEncryptionRequired(conversationId)) throw new E2eKeyUnavailableError();
  return null;
}

/**
 * Prepares the key for messages that are sent within the next `forMs`. A new key is not shared until such a
 * message is sent.
 */
export async function prefetchSendKey(conversationId: string, forMs: number): Promise<void> {
  const state = await lookUpE2eState(createAccountClient(), conversationId, { validForMs: forMs }).catch(
    () => null,
  );
  if (typeof state?.keyVersion === 'number') {
    await getChatKey(conversationId, state.keyVersion).catch(() => null);
  } else if (state?.eligible && state.devices.length <= MAX_PREPARED_ENVELOPES) {
    const preparedKey = createNextKey(conversationId, state);
    preparedKeys.set(state, preparedKey);
    preparedKey.catch(() => preparedKeys.delete(state)); // sending the message tries again
  }
}

export async function isChatEndToEnd(conversationId: string): Promise<boolean> {
  const state = await lookUpE2eState(createAccountClient(), conversationId).catch(() => null);
  return typeof state?.keyVersion === 'number';
}

/** Shares keys with members' devices that lack them, as far as this device has them. Never rejects. */
export async function serviceKeyRequest(conversationId: string): Promise<void> {
  const account = createAccountClient();
  delayKeyRequest(conversationId);
  try {
    for (const keySlot of [MESSAGE_KEYS, META_KEYS]) {
      const state = await keySlot.readState(account, conversationId, { force: true });
      if (typeof state?.keyVersion !== 'number') return;
      // The key may have been created while this device was offline.
      await getChatKey(conversationId, state.keyVersion, keySlot.name);
      await shareMissingVersions(account, conversationId, keySlot, state.devices);
    }
  } catch (error) {
    log('sharing requested keys failed', { conversationId, error: String(error) });
  }
}

onServerEventAlways('conversation.e2e_key_needed', (event) => serviceKeyRequest(event.conversationId));
