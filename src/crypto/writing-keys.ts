import { ApiError } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { onServerEventAlways } from '@/session/server-events';
import { createDevLogger } from '@/tools/dev-logger';
import { type AccountClient, createAccountClient } from './account-client';
import {
  announceKeys,
  type ChatKey,
  findKey,
  getChatKey,
  pullEnvelopes,
  shouldReplaceKey,
  storeIdOf,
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

/** Chooses and creates the keys for writing in a chat, and shares them with devices that lack them. */

const log = createDevLogger('writing-keys');

const MAX_ATTEMPTS = 3;
/** 409 and 400: another device created the version. 403: a device named in the state has left. */
const LOST_RACE = [409, 400, 403];
const ENVELOPES_PER_REQUEST = 200;
/** More would keep a phone busy for seconds, and again with every state requested while the user types. */
const MOST_SEALED_AHEAD = 20;

export class E2eKeyUnavailableError extends Error {
  override name = 'E2eKeyUnavailableError';
  constructor() {
    super('Ключ шифрования этого чата ещё не получен. Попробуйте через минуту.');
  }
}

/** What the server reports about the keys of one slot. */
interface LineState extends Pick<E2eState, 'keyVersion' | 'devices'> {
  /** Absent if the server reports only the version. */
  keyId?: string | null;
  rotationNeeded?: boolean;
}

interface KeyLine {
  slot: string;
  /** Prefix of the lock that is held while the key for writing is chosen or created. */
  lock: string;
  /** Returns null for a chat without such keys. */
  readState(
    account: AccountClient,
    conversationId: string,
    options: { force: boolean },
  ): Promise<LineState | null>;
  envelopesPath(conversationId: string): string;
  activatePath(conversationId: string): string;
}

const MESSAGE_KEYS: KeyLine = {
  slot: '',
  lock: 'e2e_send_',
  async readState(account, id, options) {
    const state = await lookUpE2eState(account, id, options);
    return state && (state.keyVersion !== null || state.eligible) ? state : null;
  },
  envelopesPath: (id) => apiPath`/conversations/${id}/key-envelopes`,
  activatePath: (id) => apiPath`/conversations/${id}/e2e/activate`,
};

const META_KEYS: KeyLine = {
  slot: 'meta',
  lock: 'e2e_meta_',
  readState: (account, id) => account.get<LineState>(apiPath`/conversations/${id}/e2e/slot/meta`),
  envelopesPath: (id) => apiPath`/conversations/${id}/e2e/slot/meta/envelopes`,
  activatePath: (id) => apiPath`/conversations/${id}/e2e/slot/meta/activate`,
};

async function postKey(
  account: AccountClient,
  conversationId: string,
  line: KeyLine,
  key: ChatKey,
  envelopes: DeviceEnvelope[],
): Promise<void> {
  for (let start = 0; start < envelopes.length; start += ENVELOPES_PER_REQUEST) {
    await account.post(line.envelopesPath(conversationId), {
      keyVersion: key.keyVersion,
      keyId: key.kid,
      envelopes: envelopes.slice(start, start + ENVELOPES_PER_REQUEST),
    });
  }
}

async function sealNext(conversationId: string, { keyVersion, devices }: LineState) {
  const key = newVersionedKey((keyVersion ?? 0) + 1);
  return { key, envelopes: await encryptKeyForDevices(conversationId, key, devices) };
}

/** Keys created in advance that have not been shared yet, by the state that requires them. */
const sealedAhead = new WeakMap<LineState, ReturnType<typeof sealNext>>();

/** Returns null if another device was faster or the members have changed: start again with a new state. */
async function makeVersion(
  account: AccountClient,
  conversationId: string,
  line: KeyLine,
  state: LineState,
): Promise<ChatKey | null> {
  const { key, envelopes } = await (sealedAhead.get(state) ?? sealNext(conversationId, state));
  const { keyVersion } = key;
  try {
    await postKey(account, conversationId, line, key, envelopes);
    await account.post(line.activatePath(conversationId), { keyVersion, keyId: key.kid });
  } catch (error) {
    if (error instanceof ApiError && LOST_RACE.includes(error.status)) return null;
    throw error;
  }
  await storeKey(account, conversationId, line.slot, key);
  if (line === MESSAGE_KEYS) {
    cacheNewKeyVersion(conversationId, keyVersion, key.kid);
    announceKeys(conversationId);
  }
  return key;
}

/** Sends devices the versions they lack, as far as this device has them. Never rejects. */
async function handOut(
  account: AccountClient,
  conversationId: string,
  line: KeyLine,
  devices: MemberDevice[],
): Promise<void> {
  for (const keyVersion of new Set(devices.flatMap(({ missingVersions }) => missingVersions))) {
    let receivers: MemberDevice[] = [];
    try {
      const key = await readStoredKey(storeIdOf(conversationId, line.slot), keyVersion);
      if (!key) continue; // once this device has the key, its next message shares it
      receivers = devices.filter(({ missingVersions }) => missingVersions.includes(keyVersion));
      if (receivers.length === 0) continue;
      // The state is cached: the next message must not send these versions again.
      for (const device of receivers) {
        device.missingVersions = device.missingVersions.filter((version) => version !== keyVersion);
      }
      const envelopes = await encryptKeyForDevices(conversationId, key, receivers);
      await postKey(account, conversationId, line, key, envelopes);
    } catch (error) {
      for (const device of receivers) device.missingVersions = [...device.missingVersions, keyVersion];
      log('sharing a key failed', { conversationId, keyVersion, error: String(error) });
    }
  }
}

/**
 * Returns the key to write with. Creates the first version, or the next one if the server requests it or the
 * active key is unavailable: otherwise any member could block a chat.
 */
function ensureKey(account: AccountClient, conversationId: string, line: KeyLine): Promise<ChatKey | null> {
  return withKeyLock(line.lock + conversationId, async () => {
    let isGivenUp = false;
    for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
      const state = await line.readState(account, conversationId, { force: attempt > 0 });
      if (!state) return null;
      const { keyVersion, keyId, rotationNeeded, devices } = state;
      if (keyVersion !== null && !rotationNeeded) {
        const key = await findKey(account, conversationId, keyVersion, line.slot);
        if (key && (keyId === undefined || key.kid === keyId)) {
          void handOut(account, conversationId, line, devices);
          return key;
        }
        if (key) {
          await pullEnvelopes(account, conversationId);
          continue;
        }
        isGivenUp ||= shouldReplaceKey(conversationId, keyVersion, line.slot);
        if (!isGivenUp) break;
      }
      const made = await makeVersion(account, conversationId, line, state);
      if (made) return made;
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
  const state = await lookUpE2eState(createAccountClient(), conversationId, { forMs }).catch(() => null);
  if (typeof state?.keyVersion === 'number') {
    await getChatKey(conversationId, state.keyVersion).catch(() => null);
  } else if (state?.eligible && state.devices.length <= MOST_SEALED_AHEAD) {
    const sealing = sealNext(conversationId, state);
    sealedAhead.set(state, sealing);
    sealing.catch(() => sealedAhead.delete(state)); // sending the message tries again
  }
}

export async function isChatEndToEnd(conversationId: string): Promise<boolean> {
  const state = await lookUpE2eState(createAccountClient(), conversationId).catch(() => null);
  return typeof state?.keyVersion === 'number';
}

/** A device lacks a key that this one may have. Never rejects. */
export async function serviceKeyRequest(conversationId: string): Promise<void> {
  const account = createAccountClient();
  try {
    for (const line of [MESSAGE_KEYS, META_KEYS]) {
      const state = await line.readState(account, conversationId, { force: true });
      if (typeof state?.keyVersion !== 'number') return;
      await handOut(account, conversationId, line, state.devices);
    }
  } catch (error) {
    log('answering a key request failed', { conversationId, error: String(error) });
  }
}

onServerEventAlways('conversation.e2e_key_needed', (event) => serviceKeyRequest(event.conversationId));
