/** Message endpoints of the server. Errors from the API client are passed on unchanged. */
import {
  parseChangesPage,
  parseEnvelope,
  parseMemberCursor,
  parseMessagePage,
  parseReaction,
} from '@/model/parsers/messages';
import { listOr, parseAll, parseOne } from '@/model/parsers/parser';
import { getReadinessText } from '@/model/people';
import type {
  MemberReadCursor,
  MessageChangesPage,
  MessageEnvelope,
  MessagePage,
  MessageReaction,
  MessageSendBody,
} from '@/model/types/messages';
import { ApiError, AUTH, AUTH_IDEMPOTENT, AUTH_IN_DECOY_MODE, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';
import { NO_CONNECTION } from '@/session/request-errors';
import { buildQueryString } from './query-string';
import { getWindowSize } from './window-size';

const parseMessageResponse = (response: unknown) =>
  parseOne((response as { message: unknown }).message, parseEnvelope);

export interface MessagesQuery {
  /** Requests a page with this message in the middle; takes precedence over `beforeSequence`. */
  aroundMessageId?: string;
  beforeSequence?: string;
  limit?: number;
  /** Lets the server limit the page to about three screens of text. */
  screenSized?: boolean;
}

export async function sendMessage(conversationId: string, body: MessageSendBody): Promise<MessageEnvelope> {
  const path = apiPath`/conversations/${conversationId}/messages`;
  return parseMessageResponse(await apiClient.post(path, body, AUTH_IN_DECOY_MODE));
}

export async function getMessages(conversationId: string, query: MessagesQuery = {}): Promise<MessagePage> {
  const { aroundMessageId, beforeSequence, limit, screenSized } = query;
  const path =
    apiPath`/conversations/${conversationId}/messages` +
    buildQueryString({
      aroundMessageId,
      beforeSequence: aroundMessageId ? undefined : beforeSequence,
      limit,
      ...(screenSized && !aroundMessageId ? getScreenBudget(getWindowSize()) : null),
    });
  return parseOne(await apiClient.get(path, AUTH), parseMessagePage);
}

/** Estimates of how messages are displayed, in layout units. */
const LINE_HEIGHT = 20;
const CHARACTER_WIDTH = 8;
const MAX_TEXT_WIDTH = 560;

/** Returns how many lines three screens have, and how many characters fit in a line. */
export function getScreenBudget({ width, height }: { width: number; height: number }) {
  const textWidth = Math.min(MAX_TEXT_WIDTH, width * 0.8);
  return {
    budgetLines: Math.max(10, Math.round((height * 3) / LINE_HEIGHT)),
    lineChars: Math.min(300, Math.max(10, Math.floor(textWidth / CHARACTER_WIDTH))),
  };
}

/**
 * Returns messages edited, deleted or reacted to since a revision. Without `since`, returns only the current
 * revision and no messages.
 */
export async function getMessageChanges(
  conversationId: string,
  query: { since?: string; upToSequence?: string; limit?: number } = {},
): Promise<MessageChangesPage> {
  const { since, upToSequence, limit } = query;
  const path =
    apiPath`/conversations/${conversationId}/messages/changes` +
    buildQueryString({ since, upToSequence, limit });
  return parseOne(await apiClient.get(path, AUTH), parseChangesPage);
}

export async function getMessage(conversationId: string, messageId: string): Promise<MessageEnvelope> {
  const path = apiPath`/conversations/${conversationId}/messages/${messageId}`;
  return parseMessageResponse(await apiClient.get(path, AUTH));
}

/** Returns null if the server accepted the edit but its response contains no readable message. */
export async function editMessage(
  conversationId: string,
  messageId: string,
  ciphertext: string,
): Promise<MessageEnvelope | null> {
  const path = apiPath`/conversations/${conversationId}/messages/${messageId}`;
  return parseEnvelope(
    (await apiClient.patch<{ message?: unknown }>(path, { ciphertext }, AUTH_IN_DECOY_MODE)).message,
  );
}

export async function deleteMessage(conversationId: string, messageId: string): Promise<void> {
  await apiClient.delete(apiPath`/conversations/${conversationId}/messages/${messageId}`, AUTH_IN_DECOY_MODE);
}

/** Returns all reactions of the message after the change, if the server reports them. */
export async function setMessageReaction(
  conversationId: string,
  messageId: string,
  emoji: string,
  attachmentId?: string | null,
): Promise<MessageReaction[] | null> {
  const path = apiPath`/conversations/${conversationId}/messages/${messageId}/reactions`;
  const body = attachmentId ? { emoji, attachmentId } : { emoji };
  const { reactions } = await apiClient.put<{ reactions?: unknown }>(path, body, AUTH_IN_DECOY_MODE);
  return listOr(null, parseReaction)(reactions);
}

export async function removeMessageReaction(
  conversationId: string,
  messageId: string,
  attachmentId?: string | null,
): Promise<void> {
  await apiClient.delete(
    apiPath`/conversations/${conversationId}/messages/${messageId}/reactions` +
      buildQueryString({ attachmentId: attachmentId ?? undefined }),
    AUTH_IN_DECOY_MODE,
  );
}

export async function ackMessage(
  conversationId: string,
  ack: { sequence: string; state: 'DELIVERED' },
): Promise<void> {
  await apiClient.post(apiPath`/conversations/${conversationId}/messages/ack`, ack, AUTH_IDEMPOTENT);
}

export async function getReadCursors(conversationId: string): Promise<MemberReadCursor[]> {
  const path = apiPath`/conversations/${conversationId}/read-cursors`;
  const { cursors } = await apiClient.get<{ cursors: unknown }>(path, AUTH);
  return parseAll(cursors, parseMemberCursor);
}

/** Returns the comments chat of a message, creating it on first use. */
export async function createMessageDiscussion(
  conversationId: string,
  messageId: string,
): Promise<{ conversationId: string }> {
  const path = apiPath`/conversations/${conversationId}/messages/${messageId}/discussion`;
  return apiClient.post<{ conversationId: string }>(path, {}, AUTH_IDEMPOTENT);
}

export async function disableMessageDiscussion(conversationId: string, messageId: string): Promise<void> {
  await ensureDeleted(apiPath`/conversations/${conversationId}/messages/${messageId}/discussion`, AUTH);
}

/** Marks messages as read up to and including this one. */
export async function markConversationRead(
  conversationId: string,
  upTo: { sequence: string } | { messageId: string },
): Promise<void> {
  await apiClient.post(apiPath`/conversations/${conversationId}/read`, upTo, AUTH_IN_DECOY_MODE);
}

const SEND_REFUSALS = new Map([
  ['YOU_BLOCKED_USER', 'Вы заблокировали этого пользователя'],
  ['CONVERSATION_BANNED', 'Чат заблокирован за нарушение правил'],
  ['TOPIC_CLOSED', 'Тема закрыта'],
  ['BOT_ACCESS_CLOSED', 'Доступ к боту закрыт'],
  ['RECIPIENT_NOT_READY', 'Собеседник пока недоступен для сообщений'],
  ['PRIVACY_MESSAGES_RESTRICTED', 'Пользователь ограничил круг лиц, которые могут ему писать'],
  ['PARENTAL_CONTROL_RESTRICTED', 'Ограничение родительского контроля — родителю отправлен запрос'],
  [
    'PARENTAL_APPROVAL_PENDING',
    'Пользователь ограничил круг лиц, которые могут ему писать. Дождитесь ответа',
  ],
  ['PARENTAL_SPACE_RESTRICTED', 'Ограничение родительского контроля'],
]);

/** Returns why the user may not write in a chat, by the server's error code. */
export const getRefusalText = (code: string | null | undefined) => SEND_REFUSALS.get(code ?? '');

const UNKNOWN_FAILURE = 'Что-то пошло не так, попробуйте ещё раз';

/** Returns the text to show when a message could not be sent, edited or deleted. */
export function getMessageErrorMessage(error: unknown, action: 'send' | 'edit' | 'delete'): string {
  if (error instanceof Error && error.name === 'E2eKeyUnavailableError') return error.message;
  if (!(error instanceof ApiError)) return NO_CONNECTION;
  const { status, body } = error;
  const refusalText =
    status === 403 &&
    (getReadinessText(body?.reason) || getRefusalText(body?.errorCode) || getRefusalText(body?.message));
  if (refusalText) return refusalText;
  if (action === 'send') return status === 404 ? 'Чат не найден или вы больше не участник' : UNKNOWN_FAILURE;
  if (status === 404) return 'Сообщение не найдено или уже удалено';
  if (status !== 403) return UNKNOWN_FAILURE;
  return action === 'edit'
    ? 'Редактировать можно только свои сообщения'
    : 'Удалять можно только свои сообщения';
}
