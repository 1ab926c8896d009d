import { getMessages } from '@/api/messages-api';
import { serverNow } from '@/core/clock';
import { createAccountClient } from '@/crypto/account-client';
import { getChatKey } from '@/crypto/chat-keys';
import type { E2eBot } from '@/crypto/e2e-state';
import { encryptedChatBot } from '@/crypto/encrypted-chat-bots';
import { unwrapMessageKey } from '@/crypto/envelopes';
import { parseHeader, wrapForBot } from '@/crypto/message-envelopes';
import type { MessageEnvelope } from '@/model/types/messages';
import { createPeriodicYield } from '@/platform/periodic-yield';
import { ApiError } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('assistant-history');

const HISTORY_WINDOW_MS = 7 * 24 * 60 * 60 * 1000;
const HISTORY_PAGE = 100;
const MAX_HISTORY_PAGES = 20;
const WRAPS_PER_REQUEST = 200;

interface BotHistoryWrap {
  messageId: string;
  epk: string;
  n: string;
  c: string;
}

/**
 * Lets the bot that was just chosen as assistant decrypt the last week of a chat. Returns the number of
 * messages that it can now read.
 */
export async function sealRecentHistoryToBot(conversationId: string, botUserId: string): Promise<number> {
  const bot = await encryptedChatBot(conversationId, botUserId);
  if (!bot) return 0;
  const account = createAccountClient();
  const cutoff = serverNow() - HISTORY_WINDOW_MS;
  const wraps: BotHistoryWrap[] = [];
  const pause = createPeriodicYield();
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

  let updatedCount = 0;
  for (let start = 0; start < wraps.length; start += WRAPS_PER_REQUEST) {
    try {
      const response = await account.post<{ updatedCount: number }>(
        apiPath`/conversations/${conversationId}/e2e/bot-wraps`,
        { botUserId, botDeviceId: bot.deviceId, wraps: wraps.slice(start, start + WRAPS_PER_REQUEST) },
      );
      updatedCount += response.updatedCount;
    } catch (error) {
      // The assistant may have been removed in the meantime.
      if (error instanceof ApiError && [403, 404, 409].includes(error.status)) break;
      throw error;
    }
  }
  return updatedCount;
}

/**
 * Encrypts the key of a message for the bot. Returns null if the bot has the key already or cannot get it.
 */
async function wrapHistoryMessage(
  conversationId: string,
  message: MessageEnvelope,
  bot: E2eBot,
): Promise<BotHistoryWrap | null> {
  const { id, senderId, cryptoFormat, ciphertext } = message;
  const header = parseHeader(message.messageHeader);
  if (cryptoFormat !== 'KEY_V2' || !ciphertext || !senderId || !header) return null;
  const usesMainChatKey = !header.s;
  const hasBotKey = Array.isArray(header.w) && header.w.some((wrap) => wrap?.d === bot.deviceId);
  if (!usesMainChatKey || hasBotKey) return null;
  const chatKey = await getChatKey(conversationId, header.kv);
  if (chatKey?.kid !== header.kid) return null;
  const context = { conversationId, senderId, keyVersion: header.kv };
  try {
    const messageKey = unwrapMessageKey(chatKey.key, header, context);
    const { epk, n, c } = wrapForBot(messageKey, context, bot);
    return { messageId: id, epk, n, c };
  } catch (error) {
    log('message key could not be decrypted', { messageId: id, error: String(error) });
    return null;
  }
}
