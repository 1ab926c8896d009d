/**
 * An older format between two devices: the first message contains a key agreement, and each message gets its
 * own key from a hash chain. This app only reads the format and never writes it.
 */
import { x25519 } from '@noble/curves/ed25519.js';
import { hkdf } from '@noble/hashes/hkdf.js';
import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { getAccountDb } from '@/storage/local-db';
import { createDevLogger } from '@/tools/dev-logger';
import { type AccountClient, createAccountClient } from './account-client';
import { aeadOpen } from './aead';
import { fetchDeviceBundle } from './device-registration';
import { base64ToBytes, bytesToBase64, bytesToText, joinBytes, textToBytes } from './encoding';
import type { EnvelopeDecodeResult } from './envelopes';
import {
  type DirectSessionState,
  getOneTimePrekeyPrivateKey,
  getOrCreateDeviceIdentity,
  getOrCreateSignedPrekey,
  loadSessionState,
  markOneTimePrekeyConsumedLocally,
  saveSessionState,
} from './key-store';

const log = createDevLogger('direct-session');

/** Every step costs two hashes. No chat has this many messages in transit. */
const MAX_CHAIN_STEPS = 2000;

const MAX_EARLIER_SESSIONS = 20;

export interface DirectRatchetHeader {
  /** "session-init" if the header contains everything a new session needs. */
  type?: string;
  /** The message's position in the sender's chain, from 0. */
  chainIndex: number;
  nonce: string;
  senderIdentityPublicKey?: string;
  senderEphemeralPublicKey?: string;
  usedOneTimePrekeyPublicKey?: string | null;
}

const NO_SALT = new Uint8Array(32);

const derive = (key: Uint8Array, info: string) => hkdf(sha256, key, NO_SALT, textToBytes(info), 32);

export function advanceChain(chainKey: Uint8Array) {
  return {
    messageKey: hmac(sha256, chainKey, Uint8Array.of(1)),
    nextChainKey: hmac(sha256, chainKey, Uint8Array.of(2)),
  };
}

/** A is the side that started the session. */
export function deriveChains(rootKey: Uint8Array) {
  return {
    chainAtoB: derive(rootKey, 'brantlow-chain-a-to-b-v1'),
    chainBtoA: derive(rootKey, 'brantlow-chain-b-to-a-v1'),
  };
}

/** Creates the receiving side of a session. Nothing is stored until its first message has been decrypted. */
export async function establishIncomingSession({
  conversationId,
  peerUserId,
  peerDeviceId,
  header,
}: {
  conversationId: string;
  peerUserId: string;
  peerDeviceId: string;
  header: DirectRatchetHeader;
}): Promise<DirectSessionState> {
  const identity = await getOrCreateDeviceIdentity();
  const signedPrekey = await getOrCreateSignedPrekey();
  const ephemeralText = header.senderEphemeralPublicKey ?? '';
  const senderIdentity = base64ToBytes(header.senderIdentityPublicKey ?? '');
  const senderEphemeral = base64ToBytes(ephemeralText);
  const deriveSharedSecret = (privateKey: string, publicKey: Uint8Array) =>
    x25519.getSharedSecret(base64ToBytes(privateKey), publicKey);

  const secrets = [
    deriveSharedSecret(signedPrekey.privateKey, senderIdentity),
    deriveSharedSecret(identity.privateKey, senderEphemeral),
    deriveSharedSecret(signedPrekey.privateKey, senderEphemeral),
  ];
  if (header.usedOneTimePrekeyPublicKey) {
    const oneTimePrekey = await getOneTimePrekeyPrivateKey(header.usedOneTimePrekeyPublicKey);
    if (!oneTimePrekey) {
      throw new Error('Incoming session references a one-time prekey we do not have locally');
    }
    secrets.push(deriveSharedSecret(oneTimePrekey, senderEphemeral));
  }
  const rootKey = derive(joinBytes(...secrets), 'brantlow-x3dh-root-v1');
  const { chainAtoB, chainBtoA } = deriveChains(rootKey);
  return {
    conversationId,
    peerUserId,
    peerDeviceId,
    rootKey: bytesToBase64(rootKey),
    sendChainKey: bytesToBase64(chainBtoA),
    sendChainIndex: 0,
    receiveChainKey: bytesToBase64(chainAtoB),
    receiveChainIndex: 0,
    createdAt: new Date().toISOString(),
    originEphemeralPublicKey: ephemeralText,
    pendingInitHeader: null,
  };
}

/**
 * Compares the identity key with the one that the device published. Passes unchecked if the server does not
 * list the device, or if the list cannot be fetched.
 */
async function isPublishedIdentity(
  senderId: string,
  senderDeviceId: string,
  identityPublicKey: string | undefined,
): Promise<boolean> {
  const devices = await fetchDeviceBundle(senderId).catch(() => []);
  const sender = devices.find(({ deviceId }) => deviceId === senderDeviceId);
  return !sender || sender.identityPublicKey === identityPublicKey;
}

function getEarlierSessions(previous: DirectSessionState | null): DirectSessionState['earlierSessions'] {
  if (!previous) return {};
  const { earlierSessions = {}, originEphemeralPublicKey, receiveChainIndex } = previous;
  const sessions = Object.entries({ ...earlierSessions, [originEphemeralPublicKey]: receiveChainIndex });
  return Object.fromEntries(sessions.slice(-MAX_EARLIER_SESSIONS));
}

const createFailure = (reason: string): EnvelopeDecodeResult => ({ status: 'failed', reason });

/** Must run under the chat's session lock. Stored state changes only if the message could be decrypted. */
export async function decodeDirectRatchetEnvelope(message: {
  conversationId: string;
  senderId: string | null;
  senderDeviceId: string | null;
  ciphertext: string;
  messageHeader: unknown;
}): Promise<EnvelopeDecodeResult> {
  const { conversationId, senderId, senderDeviceId, ciphertext } = message;
  const account = createAccountClient();
  const header = message.messageHeader as DirectRatchetHeader | null;
  if (typeof header?.chainIndex !== 'number' || typeof header.nonce !== 'string' || !header.nonce) {
    return createFailure('malformed-ratchet-header');
  }
  const isInit = header.type === 'session-init';
  const stored = await loadSessionState(conversationId);
  const isOtherSession = header.senderEphemeralPublicKey !== stored?.originEphemeralPublicKey;
  let session = stored;
  if (!session || (isInit && isOtherSession)) {
    if (!isInit) return createFailure('no local session and message is not a session-init');
    try {
      const peer = { peerUserId: senderId ?? '', peerDeviceId: senderDeviceId ?? 'unknown-device' };
      const established = await establishIncomingSession({ conversationId, ...peer, header });
      session = { ...established, earlierSessions: getEarlierSessions(stored) };
    } catch (error) {
      log('establishIncomingSession failed', { conversationId, error: String(error) });
      return createFailure('incoming session bootstrap failed');
    }
  }

  const { receiveChainIndex, earlierSessions, originEphemeralPublicKey } = session;
  // An earlier session can be established again from its first message, but not read the same messages again.
  const nextIndex = Math.max(receiveChainIndex, earlierSessions?.[originEphemeralPublicKey] ?? 0);
  if (header.chainIndex < nextIndex) return createFailure('chain-index-behind-local-state');
  const steps = header.chainIndex - receiveChainIndex + 1;
  if (!Number.isInteger(steps)) return createFailure('ratchet-advance-produced-no-key');
  if (steps > MAX_CHAIN_STEPS) return createFailure('chain-index-too-far-ahead');
  let step = advanceChain(base64ToBytes(session.receiveChainKey));
  for (let done = 1; done < steps; done++) step = advanceChain(step.nextChainKey);

  let text: string;
  try {
    text = bytesToText(aeadOpen(step.messageKey, base64ToBytes(header.nonce), base64ToBytes(ciphertext)));
  } catch {
    log('the message could not be decrypted', { conversationId });
    return createFailure('aead-decrypt-failed');
  }
  const isNewSession = session !== stored;
  if (isNewSession && senderId && senderDeviceId) {
    const isGenuine = await isPublishedIdentity(senderId, senderDeviceId, header.senderIdentityPublicKey);
    if (!isGenuine) return createFailure('sender-identity-not-published');
  }
  const advancedSession = {
    ...session,
    receiveChainKey: bytesToBase64(step.nextChainKey),
    receiveChainIndex: header.chainIndex + 1,
  };
  await saveSession(account, advancedSession, isNewSession);
  if (isInit && header.usedOneTimePrekeyPublicKey) {
    await markOneTimePrekeyConsumedLocally(header.usedOneTimePrekeyPublicKey).catch((error) =>
      log('marking a prekey as used failed', { error: String(error) }),
    );
  }
  return { status: 'decoded', text };
}

async function saveSession(account: AccountClient, session: DirectSessionState, isNewSession: boolean) {
  account.throwIfChanged();
  if (isNewSession) await saveLocalSessionMarker(session);
  account.throwIfChanged();
  // Must come last: once the chain has advanced, this message can never be decrypted again.
  await saveSessionState(session);
}

async function saveLocalSessionMarker(session: DirectSessionState): Promise<void> {
  const { conversationId, peerUserId, peerDeviceId, createdAt } = session;
  const db = await getAccountDb();
  await db.run(
    `INSERT INTO local_session_state (conversationId, peerUserId, peerDeviceId, establishedAt)
     VALUES (?, ?, ?, ?)
     ON CONFLICT (conversationId) DO UPDATE SET peerUserId = excluded.peerUserId,
       peerDeviceId = excluded.peerDeviceId, establishedAt = excluded.establishedAt`,
    [conversationId, peerUserId, peerDeviceId, createdAt],
  );
}
