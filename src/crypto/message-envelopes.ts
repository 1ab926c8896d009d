import { attachmentPreviewText, parseAttachmentMessage } from '@/messaging/message-content';
import { getMessages } from '@/messaging/messages-api';
import type { MessageEnvelope } from '@/messaging/types';
import { startPacing } from '@/platform/pacing';
import { randomBytes } from '@/platform/random';
import { ApiError, isRetriableRequestFailure } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { createDevLogger } from '@/session/dev-logger';
import { beginAccountWork } from './account-work';
import {
  botsToSealTo,
  type ChatKey,
  E2eKeyUnavailableError,
  encryptedChatBot,
  ensureSendKey,
  getChatKey,
} from './chat-keys';
import { decodeDirectRatchetEnvelope } from './direct-session';
import { type E2eBot, isKeyedChat } from './e2e-state';
import { parseJson } from './encoding';
import {
  type BotKeyWrap,
  decryptMessage,
  decryptPreview,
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

const log = createDevLogger('envelopes');

const PREVIEW_LENGTH = 160;
const HISTORY_WINDOW_MS = 7 * 24 * 60 * 60 * 1000;
const HISTORY_PAGE = 100;
const MAX_HISTORY_PAGES = 20;
const WRAPS_PER_REQUEST = 200;

export interface OutgoingMessage {
  conversationId: string;
  conversationType: 'direct' | 'group';
  peerUserId?: string | null;
  /** For the legacy form: 0 in direct chats, else the group's active key version. */
  keyVersion: number;
  plaintext: string;
  senderId?: string | null;
  /** The author of the message replied to. */
  replyToSenderId?: string | null;
}

export interface OutgoingEnvelope {
  ciphertext: string;
  cryptoFormat: 'KEY_V2' | 'STUB_V1';
  messageHeader: KeyV2Header | null;
  /** Of the chat key; the legacy form carries its version itself. */
  keyVersion?: number;
}

export interface EditedMessage {
  conversationId: string;
  conversationType: 'direct' | 'group';
  peerUserId?: string | null;
  keyVersion: number;
  plaintext: string;
  /** The message as it was stored before the edit. */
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

/** "missing_session": the key has not come yet; decode again when `onChatKeysChanged` tells. */
export type EnvelopeDecodeResult =
  | { status: 'decoded'; text: string; reason?: undefined }
  | { status: 'failed' | 'missing_session'; reason: string; text?: undefined };

const failed = (reason: string): EnvelopeDecodeResult => ({ status: 'failed', reason });

function parseHeader(header: unknown): KeyV2Header | null {
  const value = typeof header === 'string' ? parseJson(header) : header;
  return isKeyV2Header(value) ? value : null;
}

/** Rejects while the chat's key cannot be had; the legacy form is only for chats that never had one. */
export async function prepareOutgoingEnvelope(message: OutgoingMessage): Promise<OutgoingEnvelope> {
  const { conversationId, senderId, plaintext } = message;
  const chatKey = senderId ? await findSendKey(conversationId) : null;
  if (!chatKey || !senderId) {
    if (await isKeyedChat(conversationId)) throw new E2eKeyUnavailableError();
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
  const preview = previewOf(plaintext);
  if (preview) header.pv = encryptWithMessageKey(messageKey, context, preview, randomBytes(24));
  return { ciphertext, cryptoFormat: 'KEY_V2', messageHeader: header, keyVersion: chatKey.keyVersion };
}

async function findSendKey(conversationId: string): Promise<ChatKey | null> {
  try {
    return await ensureSendKey(conversationId);
  } catch (error) {
    if (isRetriableRequestFailure(error) || (await isKeyedChat(conversationId))) throw error;
    log('e2e state unavailable - sending as stub', { conversationId, error: String(error) });
    return null;
  }
}

/** A bot whose key is broken reads nothing; the people of the chat still do. */
function wrapForBots(messageKey: Uint8Array, context: MessageCryptoContext, bots: E2eBot[]): BotKeyWrap[] {
  return bots.flatMap((bot) => {
    try {
      return [wrapForBot(messageKey, context, bot)];
    } catch (error) {
      log('bot left out', { botUserId: bot.botUserId, error: String(error) });
      return [];
    }
  });
}

function wrapForBot(messageKey: Uint8Array, ctx: MessageCryptoContext, bot: E2eBot) {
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

/** A notification shows this line; the content of a message with attachments is no text to show. */
function previewOf(plaintext: string): string {
  const { caption, attachments } = parseAttachmentMessage(plaintext);
  return attachments.length > 0 ? attachmentPreviewText(caption, attachments).slice(0, PREVIEW_LENGTH) : '';
}

/** The header stays as it is: whoever could read the message reads the edit with what he has. */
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

/** Never rejects: what cannot be read is a result, too. */
export async function decodeIncomingEnvelope(message: IncomingMessage): Promise<EnvelopeDecodeResult> {
  const { conversationId, ciphertext } = message;
  if (ciphertext === null) return failed('tombstoned');
  switch (message.cryptoFormat) {
    case 'DIRECT_RATCHET_V1':
      return withKeyLock(`session_lock_${conversationId}`, () =>
        decodeDirectRatchetEnvelope({ ...message, ciphertext }),
      ).catch((error) => {
        log('the session could not be read or kept', { conversationId, error: String(error) });
        return failed('session-store-failed');
      });
    case 'KEY_V2':
      return decodeKeyV2Envelope(message, ciphertext);
    case 'GROUP_SENDERKEY_V1':
      return failed('group-senderkey-v1-not-yet-implemented');
    default:
      return decodeStubEnvelope(conversationId, ciphertext);
  }
}

/** The key line of a header and the author its labels name: under a bot's key that is the bot. */
function addressOf({ s }: KeyV2Header, senderId: string) {
  const slot = typeof s === 'string' ? s : '';
  return { slot, author: slot.startsWith('bot:') ? slot.slice(4) : senderId };
}

async function decodeKeyV2Envelope(
  { conversationId, senderId, messageHeader }: IncomingMessage,
  ciphertext: string,
): Promise<EnvelopeDecodeResult> {
  const header = parseHeader(messageHeader);
  if (!header || !senderId) return failed('malformed-key-v2');
  const { slot, author } = addressOf(header, senderId);
  const chatKey = await getChatKey(conversationId, header.kv, slot).catch((error) => {
    log('the chat key could not be read', { conversationId, error: String(error) });
    return null;
  });
  if (!chatKey) return { status: 'missing_session', reason: 'e2e-key-unavailable' };
  if (chatKey.kid !== header.kid) return failed('e2e-key-id-mismatch');
  const context = { conversationId, senderId: author, keyVersion: header.kv };
  try {
    return { status: 'decoded', text: decryptMessage(chatKey.key, header, context, ciphertext) };
  } catch (error) {
    log('KEY_V2 message did not open', { conversationId, error: String(error) });
    return failed('key-v2-decrypt-failed');
  }
}

/** The line that a push brings in a message's header; null without one that opens. */
export async function decodeKeyV2Preview({
  conversationId,
  senderId,
  messageHeader,
}: Pick<IncomingMessage, 'conversationId' | 'senderId' | 'messageHeader'>): Promise<string | null> {
  const header = parseHeader(messageHeader);
  if (!header?.pv || !senderId) return null;
  const { slot, author } = addressOf(header, senderId);
  const chatKey = await getChatKey(conversationId, header.kv, slot);
  if (chatKey?.kid !== header.kid) return null;
  return decryptPreview(chatKey.key, header, { conversationId, senderId: author, keyVersion: header.kv });
}

interface BotHistoryWrap {
  messageId: string;
  epk: string;
  n: string;
  c: string;
}

/** Opens the last days of a chat to the bot just chosen as assistant; resolves with how many messages. */
export async function sealRecentHistoryToBot(conversationId: string, botUserId: string): Promise<number> {
  const bot = await encryptedChatBot(conversationId, botUserId);
  if (!bot) return 0;
  const account = beginAccountWork();
  const cutoff = Date.now() - HISTORY_WINDOW_MS;
  const wraps: BotHistoryWrap[] = [];
  const pause = startPacing();
  let beforeSequence: string | undefined;
  for (let page = 0; page < MAX_HISTORY_PAGES; page++) {
    const { messages, hasMore, nextCursor } = await getMessages(conversationId, {
      beforeSequence,
      limit: HISTORY_PAGE,
    });
    let isExhausted = !hasMore || !nextCursor;
    for (const message of messages) {
      if (Date.parse(message.createdAt) < cutoff) {
        isExhausted = true;
        continue;
      }
      const wrap = await wrapHistoryMessage(conversationId, message, bot);
      if (wrap) wraps.push(wrap);
      await pause();
    }
    if (isExhausted) break;
    beforeSequence = nextCursor ?? undefined;
  }

  let updated = 0;
  for (let start = 0; start < wraps.length; start += WRAPS_PER_REQUEST) {
    try {
      const answer = await account.post<{ updatedCount: number }>(
        apiPath`/conversations/${conversationId}/e2e/bot-wraps`,
        { botUserId, botDeviceId: bot.deviceId, wraps: wraps.slice(start, start + WRAPS_PER_REQUEST) },
      );
      updated += answer.updatedCount;
    } catch (error) {
      // The bot may have been taken back meanwhile.
      if (error instanceof ApiError && [403, 404, 409].includes(error.status)) break;
      throw error;
    }
  }
  return updated;
}

async function wrapHistoryMessage(
  conversationId: string,
  message: MessageEnvelope,
  bot: E2eBot,
): Promise<BotHistoryWrap | null> {
  const { id, senderId, cryptoFormat, ciphertext } = message;
  const header = parseHeader(message.messageHeader);
  if (cryptoFormat !== 'KEY_V2' || !ciphertext || !senderId || !header || header.s) return null;
  if (Array.isArray(header.w) && header.w.some((wrap) => wrap?.d === bot.deviceId)) return null;
  const chatKey = await getChatKey(conversationId, header.kv);
  if (chatKey?.kid !== header.kid) return null;
  const context = { conversationId, senderId, keyVersion: header.kv };
  try {
    const messageKey = unwrapMessageKey(chatKey.key, header, context);
    const { epk, n, c } = wrapForBot(messageKey, context, bot);
    return { messageId: id, epk, n, c };
  } catch (error) {
    log('assistant history: message key did not open', { messageId: id, error: String(error) });
    return null;
  }
}
