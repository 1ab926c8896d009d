/** Endpoints for scheduled messages. Errors from the API client are passed on unchanged. */
import { asObject } from '@/model/contents/values';
import { parseEnvelope } from '@/model/parsers/messages';
import { isInteger, parseAll, parseOne } from '@/model/parsers/parser';
import { parseScheduledMessage } from '@/model/parsers/scheduled';
import type { MessageEnvelope } from '@/model/types/messages';
import type { ScheduledMessageRecord, ScheduleRepeat, ScheduleTrigger } from '@/model/types/scheduled';
import { ApiError, AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { getRefusalText } from './messages-api';

export interface SealedText {
  ciphertext: string;
  cryptoFormat: string;
  keyVersion?: number;
  messageHeader?: object;
}

export interface ScheduledMessageCreateBody extends SealedText {
  clientMessageId: string;
  trigger: ScheduleTrigger;
  scheduledAt?: string;
  repeatEvery?: number;
  repeatUnit?: ScheduleRepeat['unit'];
  repeatCount?: number;
  repeatUntil?: string;
  enableDiscussion?: boolean;
  senderDeviceId: string;
  replyToMessageId?: string;
  threadId?: string;
}

/** A new time sends null for every field that its repeat rule does not use, which clears the old value. */
export interface ScheduledTimeBody {
  trigger: 'AT_TIME';
  scheduledAt: string;
  repeatEvery: number | null;
  repeatUnit: ScheduleRepeat['unit'] | null;
  repeatCount: number | null;
  repeatUntil: string | null;
}

export type ScheduledMessageUpdateBody = ScheduledTimeBody | SealedText | { enableDiscussion: boolean };

const parseScheduledResponse = (response: unknown) =>
  parseOne((response as { scheduled: unknown }).scheduled, parseScheduledMessage);

/** Sends the time with the user's UTC offset: "each month" means the same day in their time zone. */
function withUtcOffset<Body extends object>(body: Body): Body {
  const { scheduledAt } = body as { scheduledAt?: string };
  if (!scheduledAt) return body;
  const time = new Date(scheduledAt);
  const minutes = -time.getTimezoneOffset();
  const localTime = new Date(time.getTime() + minutes * 60_000).toISOString().slice(0, -1);
  const offset = new Date(Math.abs(minutes) * 60_000).toISOString().slice(11, 16); // "10:00"
  return { ...body, scheduledAt: `${localTime}${minutes < 0 ? '-' : '+'}${offset}` };
}

export async function createScheduledMessage(
  conversationId: string,
  body: ScheduledMessageCreateBody,
): Promise<ScheduledMessageRecord> {
  const path = apiPath`/conversations/${conversationId}/scheduled-messages`;
  return parseScheduledResponse(await apiClient.post(path, withUtcOffset(body), AUTH_IDEMPOTENT));
}

export async function listScheduledMessages(conversationId: string): Promise<ScheduledMessageRecord[]> {
  const path = apiPath`/conversations/${conversationId}/scheduled-messages`;
  const response = await apiClient.get<{ scheduled: unknown }>(path, AUTH);
  return parseAll(response.scheduled, parseScheduledMessage);
}

export async function updateScheduledMessage(
  conversationId: string,
  scheduledMessageId: string,
  body: ScheduledMessageUpdateBody,
): Promise<ScheduledMessageRecord> {
  const path = apiPath`/conversations/${conversationId}/scheduled-messages/${scheduledMessageId}`;
  return parseScheduledResponse(await apiClient.patch(path, withUtcOffset(body), AUTH));
}

export async function cancelScheduledMessage(conversationId: string, scheduledMessageId: string) {
  await apiClient.delete(
    apiPath`/conversations/${conversationId}/scheduled-messages/${scheduledMessageId}`,
    AUTH,
  );
}

export async function sendScheduledMessageNow(
  conversationId: string,
  scheduledMessageId: string,
): Promise<MessageEnvelope> {
  const path = apiPath`/conversations/${conversationId}/scheduled-messages/${scheduledMessageId}/send-now`;
  const response = await apiClient.post<{ message: unknown }>(path, {}, AUTH);
  return parseOne(response.message, parseEnvelope);
}

/** Returns the number of scheduled messages per chat, for chats that have any. */
export async function getScheduledSummary(): Promise<Record<string, number>> {
  const response = await apiClient.get<{ countsByConversation: unknown }>(
    '/scheduled-messages/summary',
    AUTH,
  );
  const counts = Object.entries(parseOne(response.countsByConversation, asObject));
  return Object.fromEntries(counts.filter((entry): entry is [string, number] => isInteger(entry[1])));
}

/** By error code, which the server sends as the error message. */
export const SCHEDULE_ERROR_TEXT: Readonly<Record<string, string>> = {
  schedule_too_soon: 'Выберите время хотя бы на минуту вперёд',
  schedule_too_far: 'Слишком далёкая дата',
  scheduled_at_required: 'Не выбрано время отправки',
  when_online_requires_direct: 'Так можно отправлять только в личном чате',
  when_online_no_peer: 'Собеседник больше недоступен',
  scheduled_limit_reached: 'Слишком много отложенных сообщений',
  scheduled_already_firing: 'Сообщение уже отправляется',
  repeat_requires_at_time: 'Повтор работает только с отправкой по времени',
  repeat_invalid: 'Проверьте настройки повтора',
  discussions_not_available: 'В этой группе комментарии выключены',
};

export function describeError(error: unknown): string {
  if (!(error instanceof ApiError)) return 'Нет соединения, попробуйте позже';
  const code: unknown = error.body?.message;
  if (typeof code === 'string' && Object.hasOwn(SCHEDULE_ERROR_TEXT, code)) return SCHEDULE_ERROR_TEXT[code]!;
  if (error.status === 404) return 'Сообщение уже отправлено или удалено';
  return getRefusalText(error.body?.message) ?? 'Не удалось выполнить действие';
}
