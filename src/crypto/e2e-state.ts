import { perAccount } from '@/core/account-store';
import { ApiError } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import type { AccountClient } from './account-client';
import type { PublicDevice } from './key-envelopes';
import { hasHadChatKey, recordHadChatKey } from './key-store';

/** A member's device and the key versions it lacks. */
export interface MemberDevice extends PublicDevice {
  missingVersions: number[];
}

export interface E2eBot extends PublicDevice {
  botUserId: string;
  username: string;
  /** Reads every message, not only those addressed to it. */
  readsAll: boolean;
}

/** The state of a chat's keys. The server decides about it, and the client follows. */
export interface E2eState {
  /** The active version and its key id; null if there is none. */
  keyVersion: number | null;
  keyId: string | null;
  /** The chat can have keys. */
  eligible: boolean;
  /** The next message needs a new key version. */
  rotationNeeded: boolean;
  devices: MemberDevice[];
  bots?: E2eBot[];
}

const log = createDevLogger('e2e-state');

const LIFETIME_MS = 20_000;
/** For a chat that cannot have keys. */
const INELIGIBLE_LIFETIME_MS = 300_000;

let isE2eUnsupported = false;

const cachedStates = perAccount(() => new Map<string, { state: E2eState; at: number }>());
/** Chats known to have a key since sign-in, and whether that was stored on the device. */
const keyedChats = perAccount(() => new Map<string, boolean>());

/**
 * Returns null for a chat without such a state. Rejects if the request fails. `validForMs` is how long the
 * result has to stay valid: a cached state that expires sooner is requested again.
 */
export async function lookUpE2eState(
  account: AccountClient,
  conversationId: string,
  { force = false, validForMs = 0 } = {},
): Promise<E2eState | null> {
  if (isE2eUnsupported) return null;
  const cache = cachedStates();
  const cached = cache.get(conversationId);
  if (!force && cached) {
    const isIneligible = cached.state.keyVersion === null && !cached.state.eligible;
    const lifetime = isIneligible ? INELIGIBLE_LIFETIME_MS : LIFETIME_MS;
    if (!isOver(cached.at, lifetime - validForMs)) return cached.state;
  }
  try {
    const state = await account.get<E2eState>(apiPath`/conversations/${conversationId}/e2e`);
    cache.set(conversationId, { state, at: Date.now() });
    if (state.keyVersion !== null) requireEncryption(conversationId);
    return state;
  } catch (error) {
    if (!(error instanceof ApiError) || error.status !== 404) throw error;
    // The response of a server that does not know the path at all.
    if (String(error.body?.message).startsWith('Cannot GET')) isE2eUnsupported = true;
    return null;
  }
}

/** Updates the cached state after this device has created the chat's next key. Nothing else changes. */
export function cacheNewKeyVersion(conversationId: string, keyVersion: number, keyId: string) {
  const cached = cachedStates().get(conversationId);
  // Another device has created a newer one.
  if (!cached || (cached.state.keyVersion ?? 0) >= keyVersion) return;
  cached.state = { ...cached.state, keyVersion, keyId, rotationNeeded: false };
}

/** Makes the next lookup query the server. */
export function invalidateE2eState(conversationId: string) {
  cachedStates().delete(conversationId);
}

/** Returns whether the server rejected a text because it was not encrypted with the chat's current key. */
export const isKeyOutOfDate = (error: unknown) =>
  error instanceof ApiError &&
  error.status === 409 &&
  ['E2E_REQUIRED', 'E2E_NOT_ACTIVE'].includes(error.body?.message as string);

/**
 * Calls `post`, which encrypts and sends a text, and repeats it once if the chat's encryption has changed.
 */
export async function retryOnOutdatedKey<Result>(
  conversationId: string,
  post: () => Promise<Result>,
): Promise<Result> {
  try {
    return await post();
  } catch (error) {
    if (!isKeyOutOfDate(error)) throw error;
    invalidateE2eState(conversationId);
    return post();
  }
}

/** From now on, nothing is sent to this chat unencrypted, whatever the server says. */
export function requireEncryption(conversationId: string) {
  const chats = keyedChats();
  if (chats.get(conversationId)) return;
  chats.set(conversationId, true);
  recordHadChatKey(conversationId).catch((error) => {
    chats.set(conversationId, false); // tried again with the next response
    log('recording that a chat has a key failed', { conversationId, error: String(error) });
  });
}

export async function isEncryptionRequired(conversationId: string): Promise<boolean> {
  return keyedChats().has(conversationId) || hasHadChatKey(conversationId);
}
