import { graphemeStart } from '@/model/graphemes';
import { parseAttachmentMessage, summarizeMessage } from '@/model/message-content';
import { randomBytes } from '@/platform/random';
import { isRetriableRequestFailure } from '@/session/api-client';
import { createDevLogger } from '@/tools/dev-logger';
import { parseJson } from '@/tools/parse-json';
import { type ChatKey, getChatKey } from './chat-keys';
import { decodeDirectRatchetEnvelope } from './direct-session';
import { type E2eBot, isEncryptionRequired } from './e2e-state';
import { botsToSealTo } from './encrypted-chat-bots';
import {
  type BotKeyWrap,
  decryptMessage,
  decryptPreview,
  type EnvelopeDecodeResult,
  encryptMessage,
  encryptWithMessageKey,
  isKeyV2Header,
  type KeyV2Header,
  type MessageCryptoContext,
  sealMessageKeyToBot,
  unwrapMessageKey,
} from './envelopes';
import { withKeyLock } from './key-store';
import { decodeStubEnvelope, prepareStubEnvelope } from './legacy-stub';
import { E2eKeyUnavailableError, ensureSendKey } from './writing-keys';

const log = createDevLogger('envelopes');

const PREVIEW_LENGTH = 160;

export interface OutgoingMessage {
  conversationId: string;
  conversationType: 'direct' | 'group';
  peerUserId?: string | null;
  /** For the legacy format: 0 in direct chats, otherwise the group's active key version. */
  keyVersion: number;
  plaintext: string;
  senderId?: string | null;
  /** The author of the message being replied to. */
  replyToSenderId?: string | null;
}

export interface OutgoingEnvelope {
  ciphertext: string;
  cryptoFormat: 'KEY_V2' | 'STUB_V1';
  messageHeader: KeyV2Header | null;
  /** The version of the chat key. The legacy format contains its own version. */
  keyVersion?: number;
}

export interface EditedMessage {
  conversationId: string;
  conversationType: 'direct' | 'group';
  peerUserId?: string | null;
  keyVersion: number;
  plaintext: string;
  /** The stored message before the edit. */
  original: { cryptoFormat: string; messageHeader: unknown; senderId: string | null };
}

export interface IncomingMessage {
  conversationId: string;
  conversationType: 'direct' | 'group';
  senderId: string | null;
  senderDeviceId: string | null;
  cryptoFormat: string;
  ciphertext: string | null;
  /** An object or its JSON text. */
  messageHeader: unknown;
}

const createFailure = (reason: string): EnvelopeDecodeResult => ({ status: 'failed', reason });

export function parseHeader(header: unknown): KeyV2Header | null {
  const value = typeof header === 'string' ? parseJson(header) : header;
  return isKeyV2Header(value) ? value : null;
}

/** Rejects while the chat's key is unavailable. The legacy format is only for chats that never had one. */
export async function prepareOutgoingEnvelope(message: OutgoingMessage): Promise<OutgoingEnvelope> {
  const { conversationId, senderId, plaintext } = message;
  const chatKey = senderId ? await findSendKey(conversationId) : null;
  if (!chatKey || !senderId) {
    if (await isEncryptionRequired(conversationId)) throw new E2eKeyUnavailableError();
    return prepareStubEnvelope(conversationId, message.keyVersion, plaintext);
  }
  const context = { conversationId, senderId, keyVersion: chatKey.keyVersion };
  const messageKey = randomBytes(32);
  const { ciphertext, header } = encryptMessage({
    chatKey: chatKey.key,
    keyId: chatKey.kid,
    ctx: context,
    plaintext,
    messageKey,
    nonce: randomBytes(24),
    wrapNonce: randomBytes(24),
  });
  const bots = await botsToSealTo(conversationId, plaintext, message.replyToSenderId ?? null);
  const wraps = wrapForBots(messageKey, context, bots);
  if (wraps.length > 0) header.w = wraps;
  const preview = createPreview(plaintext);
  if (preview) header.pv = encryptWithMessageKey(messageKey, context, preview, randomBytes(24));
  return { ciphertext, cryptoFormat: 'KEY_V2', messageHeader: header, keyVersion: chatKey.keyVersion };
}

async function findSendKey(conversationId: string): Promise<ChatKey | null> {
  try {
    return await ensureSendKey(conversationId);
  } catch (error) {
    if (isRetriableRequestFailure(error) || (await isEncryptionRequired(conversationId))) throw error;
    log('e2e state unavailable - sending as stub', { conversationId, error: String(error) });
    return null;
  }
}

/** A bot with a broken key cannot read the message; the members of the chat still can. */
function wrapForBots(messageKey: Uint8Array, context: MessageCryptoContext, bots: E2eBot[]): BotKeyWrap[] {
  return bots.flatMap((bot) => {
    try {
      return [wrapForBot(messageKey, context, bot)];
    } catch (error) {
      log('bot skipped: its key cannot be used', { botUserId: bot.botUserId, error: String(error) });
      return [];
    }
  });
}

export function wrapForBot(messageKey: Uint8Array, ctx: MessageCryptoContext, bot: E2eBot) {
  return sealMessageKeyToBot({
    messageKey,
    ctx,
    botUserId: bot.botUserId,
    botDeviceId: bot.deviceId,
    botIdentityPublicKey: bot.identityPublicKey,
    ephemeralSecret: randomBytes(32),
    nonce: randomBytes(24),
  });
}

/** Returns the notification text for a message with attachments, whose content is not plain text. */
function createPreview(plaintext: string): string {
  if (parseAttachmentMessage(plaintext).attachments.length === 0) return '';
  const text = summarizeMessage(plaintext);
  return text.slice(0, graphemeStart(text, PREVIEW_LENGTH));
}

/** Keeps the header, so that everyone who could read the message can also read the edit. */
export async function prepareEditedCiphertext(message: EditedMessage): Promise<string> {
  const { conversationId, plaintext, original } = message;
  if (original.cryptoFormat !== 'KEY_V2') {
    return (await prepareStubEnvelope(conversationId, message.keyVersion, plaintext)).ciphertext;
  }
  const header = parseHeader(original.messageHeader);
  if (!header || !original.senderId) throw new Error('Не удалось изменить зашифрованное сообщение');
  const chatKey = await getChatKey(conversationId, header.kv);
  if (!chatKey) throw new E2eKeyUnavailableError();
  const context = { conversationId, senderId: original.senderId, keyVersion: header.kv };
  const messageKey = unwrapMessageKey(chatKey.key, header, context);
  return encryptWithMessageKey(messageKey, context, plaintext, randomBytes(24));
}

/** Never rejects: an unreadable message is a result, too. */
export async function decodeIncomingEnvelope(message: IncomingMessage): Promise<EnvelopeDecodeResult> {
  const { conversationId, ciphertext } = message;
  if (ciphertext === null) return createFailure('tombstoned');
  switch (message.cryptoFormat) {
    case 'DIRECT_RATCHET_V1':
      return withKeyLock(`session_lock_${conversationId}`, () =>
        decodeDirectRatchetEnvelope({ ...message, ciphertext }),
      ).catch((error) => {
        log('the session could not be read or stored', { conversationId, error: String(error) });
        return createFailure('session-store-failed');
      });
    case 'KEY_V2':
      return decodeKeyV2Envelope(message, ciphertext);
    case 'GROUP_SENDERKEY_V1':
      return createFailure('group-senderkey-v1-not-yet-implemented');
    default:
      return decodeStubEnvelope(conversationId, ciphertext);
  }
}

/**
 * Returns the slot of the message's key (see chat-keys.ts), and the author that the encryption is bound to:
 * the bot if it is a bot's key.
 */
function getSlotAndAuthor({ s }: KeyV2Header, senderId: string) {
  const slot = typeof s === 'string' ? s : '';
  return { slot, author: slot.startsWith('bot:') ? slot.slice('bot:'.length) : senderId };
}

async function decodeKeyV2Envelope(
  { conversationId, senderId, messageHeader }: IncomingMessage,
  ciphertext: string,
): Promise<EnvelopeDecodeResult> {
  const header = parseHeader(messageHeader);
  if (!header || !senderId) return createFailure('malformed-key-v2');
  const { slot, author } = getSlotAndAuthor(header, senderId);
  const chatKey = await getChatKey(conversationId, header.kv, slot).catch((error) => {
    log('the chat key could not be read', { conversationId, error: String(error) });
    return null;
  });
  if (!chatKey) return { status: 'missing_session', reason: 'e2e-key-unavailable' };
  if (chatKey.kid !== header.kid) return createFailure('e2e-key-id-mismatch');
  const context = { conversationId, senderId: author, keyVersion: header.kv };
  try {
    return { status: 'decoded', text: decryptMessage(chatKey.key, header, context, ciphertext) };
  } catch (error) {
    log('KEY_V2 message could not be decrypted', { conversationId, error: String(error) });
    return createFailure('key-v2-decrypt-failed');
  }
}

/** Decrypts the preview text in a push message's header. Null if there is none that can be decrypted. */
export async function decodeKeyV2Preview({
  conversationId,
  senderId,
  messageHeader,
}: Pick<IncomingMessage, 'conversationId' | 'senderId' | 'messageHeader'>): Promise<string | null> {
  const header = parseHeader(messageHeader);
  if (!header?.pv || !senderId) return null;
  const { slot, author } = getSlotAndAuthor(header, senderId);
  const chatKey = await getChatKey(conversationId, header.kv, slot);
  if (chatKey?.kid !== header.kid) return null;
  return decryptPreview(chatKey.key, header, { conversationId, senderId: author, keyVersion: header.kv });
}
