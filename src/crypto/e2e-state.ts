import { perAccount } from '@/core/account-store';
import { ApiError } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import type { AccountWork } from './account-work';
import type { PublicDevice } from './key-handover';
import { hasHadChatKey, noteChatKey } from './key-store';

/** A device of a member and the key versions that it lacks. */
export interface MemberDevice extends PublicDevice {
  missingVersions: number[];
}

export interface E2eBot extends PublicDevice {
  botUserId: string;
  username: string;
  /** Reads every message, not only those meant for it. */
  readsAll: boolean;
}

/** What the server tells about a chat's keys. The client only follows it. */
export interface E2eState {
  /** The active version and its key's id; null while there is none. */
  keyVersion: number | null;
  keyId: string | null;
  /** The chat may have keys. */
  eligible: boolean;
  /** The next message needs a new version. */
  rotationNeeded: boolean;
  devices: MemberDevice[];
  bots?: E2eBot[];
}

const log = createDevLogger('e2e-state');

const LIFETIME_MS = 20_000;
/** Of a chat that cannot have keys. */
const INELIGIBLE_LIFETIME_MS = 300_000;

let serverHasNoKeys = false;

const cachedStates = perAccount(() => new Map<string, { state: E2eState; at: number }>());
/** Chats that were seen to have a key since the sign-in, and whether the device has noted it. */
const keyedChats = perAccount(() => new Map<string, boolean>());

/**
 * Null for a chat without such a state. Rejects when the server could not be asked. `forMs`: for so long the answer is to
 * serve, so what runs out before is asked for anew.
 */
export async function lookUpE2eState(
  account: AccountWork,
  conversationId: string,
  { force = false, forMs = 0 } = {},
): Promise<E2eState | null> {
  if (serverHasNoKeys) return null;
  const cache = cachedStates();
  const cached = cache.get(conversationId);
  if (!force && cached) {
    const isIneligible = cached.state.keyVersion === null && !cached.state.eligible;
    const lifetime = isIneligible ? INELIGIBLE_LIFETIME_MS : LIFETIME_MS;
    if (!isOver(cached.at, lifetime - forMs)) return cached.state;
  }
  try {
    const state = await account.get<E2eState>(apiPath`/conversations/${conversationId}/e2e`);
    cache.set(conversationId, { state, at: Date.now() });
    if (state.keyVersion !== null) rememberKeyedChat(conversationId);
    return state;
  } catch (error) {
    if (!(error instanceof ApiError) || error.status !== 404) throw error;
    // The answer of a server that does not know the path at all.
    if (String(error.body?.message).startsWith('Cannot GET')) serverHasNoKeys = true;
    return null;
  }
}

/** This device has made the chat's next key, which changes nothing else. */
export function noteNewKey(conversationId: string, keyVersion: number, keyId: string) {
  const cached = cachedStates().get(conversationId);
  if (!cached || (cached.state.keyVersion ?? 0) >= keyVersion) return; // somebody has made another one since
  cached.state = { ...cached.state, keyVersion, keyId, rotationNeeded: false };
}

/** The next look-up asks the server. */
export function invalidateE2eState(conversationId: string) {
  cachedStates().delete(conversationId);
}

/** The chat got another key, or its first one, after the text had been sealed. */
export const isKeyOutOfDate = (error: unknown) =>
  error instanceof ApiError &&
  error.status === 409 &&
  ['E2E_REQUIRED', 'E2E_NOT_ACTIVE'].includes(error.body?.message as string);

/** `post` seals a text and sends it: once more when another device has switched the chat's encryption. */
export async function sealAndPost<Answer>(
  conversationId: string,
  post: () => Promise<Answer>,
): Promise<Answer> {
  try {
    return await post();
  } catch (error) {
    if (!isKeyOutOfDate(error)) throw error;
    invalidateE2eState(conversationId);
    return post();
  }
}

/** From now on nothing goes into this chat unsealed, whatever a server says. */
export function rememberKeyedChat(conversationId: string) {
  const keyed = keyedChats();
  if (keyed.get(conversationId)) return;
  keyed.set(conversationId, true);
  noteChatKey(conversationId).catch((error) => {
    keyed.set(conversationId, false); // it is tried again with the next answer
    log('a keyed chat was not noted', { conversationId, error: String(error) });
  });
}

export async function isKeyedChat(conversationId: string): Promise<boolean> {
  return keyedChats().has(conversationId) || hasHadChatKey(conversationId);
}
