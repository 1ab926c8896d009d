import { ApiError } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { onServerEventAlways } from '@/session/server-events';
import { createDevLogger } from '@/tools/dev-logger';
import { type AccountWork, beginAccountWork } from './account-work';
import {
  announceKeys,
  type ChatKey,
  findKey,
  getChatKey,
  giveUpKey,
  pullEnvelopes,
  storeIdOf,
  storeKey,
} from './chat-keys';
import { type E2eState, isKeyedChat, lookUpE2eState, type MemberDevice, noteNewKey } from './e2e-state';
import { type DeviceEnvelope, newVersionedKey, sealKeyToDevices } from './key-handover';
import { withKeyLock } from './key-store';
import { readStoredKey } from './stored-keys';

/** The keys that a chat is written under: chosen, made, and handed to the devices that lack them. */

const log = createDevLogger('writing-keys');

const MAX_ATTEMPTS = 3;
/** 409 and 400: another device made the version. 403: a device that the state names has left. */
const LOST_RACE = [409, 400, 403];
const ENVELOPES_PER_REQUEST = 200;
/** More would keep a phone busy for seconds, and anew with each state that is asked for while somebody writes. */
const MOST_SEALED_AHEAD = 20;

export class E2eKeyUnavailableError extends Error {
  override name = 'E2eKeyUnavailableError';
  constructor() {
    super('Ключ шифрования этого чата ещё не получен. Попробуйте через минуту.');
  }
}

/** What the server tells of a line of keys. */
interface LineState extends Pick<E2eState, 'keyVersion' | 'devices'> {
  /** Absent where it tells no more than the version. */
  keyId?: string | null;
  rotationNeeded?: boolean;
}

interface KeyLine {
  slot: string;
  /** Held by who chooses or makes the key to write with. */
  lock: string;
  /** Null for a chat without such keys. */
  readState(
    account: AccountWork,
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
  account: AccountWork,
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
  return { key, envelopes: await sealKeyToDevices(conversationId, key, devices) };
}

/** By the state that calls for them, new keys that this device still has for itself. */
const sealedAhead = new WeakMap<LineState, ReturnType<typeof sealNext>>();

/** Null when another device was faster or the members changed: start again from a fresh state. */
async function makeVersion(
  account: AccountWork,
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
    noteNewKey(conversationId, keyVersion, key.kid);
    announceKeys(conversationId);
  }
  return key;
}

/** Gives devices the versions they lack, as far as this device has them. Never rejects. */
async function handOut(
  account: AccountWork,
  conversationId: string,
  line: KeyLine,
  devices: MemberDevice[],
): Promise<void> {
  for (const keyVersion of new Set(devices.flatMap(({ missingVersions }) => missingVersions))) {
    let receivers: MemberDevice[] = [];
    try {
      const key = await readStoredKey(storeIdOf(conversationId, line.slot), keyVersion);
      if (!key) continue; // once this device has it, its next message hands it out
      receivers = devices.filter(({ missingVersions }) => missingVersions.includes(keyVersion));
      if (receivers.length === 0) continue;
      // The state is cached: the next message need not do it again.
      for (const device of receivers) {
        device.missingVersions = device.missingVersions.filter((version) => version !== keyVersion);
      }
      const envelopes = await sealKeyToDevices(conversationId, key, receivers);
      await postKey(account, conversationId, line, key, envelopes);
    } catch (error) {
      for (const device of receivers) device.missingVersions = [...device.missingVersions, keyVersion];
      log('a key was not handed out', { conversationId, keyVersion, error: String(error) });
    }
  }
}

/**
 * The key to write with; makes the first version, or the next one when the server asks for it or the active key cannot be
 * had: else any member could silence a chat.
 */
function ensureKey(account: AccountWork, conversationId: string, line: KeyLine): Promise<ChatKey | null> {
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
        isGivenUp ||= giveUpKey(conversationId, keyVersion, line.slot);
        if (!isGivenUp) break;
      }
      const made = await makeVersion(account, conversationId, line, state);
      if (made) return made;
    }
    throw new E2eKeyUnavailableError();
  });
}

/** The key for a new message; null for a chat without end-to-end keys. */
export const ensureSendKey = (conversationId: string): Promise<ChatKey | null> =>
  ensureKey(beginAccountWork(), conversationId, MESSAGE_KEYS);

/** The key for titles and descriptions; null as in `ensureSendKey`. */
export async function ensureMetaKey(conversationId: string): Promise<ChatKey | null> {
  const account = beginAccountWork();
  if (await isChatEndToEnd(conversationId)) return ensureKey(account, conversationId, META_KEYS);
  if (await isKeyedChat(conversationId)) throw new E2eKeyUnavailableError();
  return null;
}

/**
 * Has the key at hand for messages that are written within the next `forMs`. A new one is given to others only when such a
 * message leaves.
 */
export async function lookUpSendKey(conversationId: string, forMs: number): Promise<void> {
  const state = await lookUpE2eState(beginAccountWork(), conversationId, { forMs }).catch(() => null);
  if (typeof state?.keyVersion === 'number') {
    await getChatKey(conversationId, state.keyVersion).catch(() => null);
  } else if (state?.eligible && state.devices.length <= MOST_SEALED_AHEAD) {
    const sealing = sealNext(conversationId, state);
    sealedAhead.set(state, sealing);
    sealing.catch(() => sealedAhead.delete(state)); // the message tries again
  }
}

export async function isChatEndToEnd(conversationId: string): Promise<boolean> {
  const state = await lookUpE2eState(beginAccountWork(), conversationId).catch(() => null);
  return typeof state?.keyVersion === 'number';
}

/** Somebody lacks a key that this device may have. Never rejects. */
export async function serviceKeyRequest(conversationId: string): Promise<void> {
  const account = beginAccountWork();
  try {
    for (const line of [MESSAGE_KEYS, META_KEYS]) {
      const state = await line.readState(account, conversationId, { force: true });
      if (typeof state?.keyVersion !== 'number') return;
      await handOut(account, conversationId, line, state.devices);
    }
  } catch (error) {
    log('a request for keys was not served', { conversationId, error: String(error) });
  }
}

onServerEventAlways('conversation.e2e_key_needed', (event) => serviceKeyRequest(event.conversationId));
