import { parseBotInfo, parseBotThread, parseCallbackAnswer, parseInlineAnswer } from '@/model/parsers/bots';
import { parseAll, parseOne } from '@/model/parsers/parser';
import type { BotCallbackAnswer, BotInfo, BotThread, InlineQueryAnswer } from '@/model/types/bots';
import { AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { buildQueryString } from './query-string';

/** Some fields may depend on the chat. */
export async function getBotInfo(botUserId: string, chatId?: string): Promise<BotInfo> {
  const path = apiPath`/bot-platform/bots/by-user/${botUserId}` + buildQueryString({ chatId });
  return parseOne((await apiClient.get<{ bot: unknown }>(path, AUTH)).bot, parseBotInfo);
}

/** A blocked bot receives nothing through the bot platform either. */
export async function setBotBlocked(botUserId: string, blocked: boolean): Promise<void> {
  await apiClient.post(apiPath`/bot-platform/bots/by-user/${botUserId}/block`, { blocked }, AUTH_IDEMPOTENT);
}

export async function pressInlineButton(request: {
  chatId: string;
  messageId: string;
  data: string;
}): Promise<BotCallbackAnswer> {
  const { answer } = await apiClient.post<{ answer?: unknown }>('/bot-platform/callback', request, AUTH);
  return parseCallbackAnswer(answer) ?? {};
}

export async function queryInlineBot(request: {
  botUserId: string;
  query: string;
  chatType: 'private' | 'group';
}): Promise<InlineQueryAnswer> {
  return parseOne(
    await apiClient.post('/bot-platform/inline/query', request, AUTH_IDEMPOTENT),
    parseInlineAnswer,
  );
}

/** Never rejects: the report is optional for the bot. */
export async function reportInlineChosen(report: {
  botUserId: string;
  queryId: string;
  resultId: string;
  query: string;
}): Promise<void> {
  await apiClient.post('/bot-platform/inline/chosen', report, AUTH).catch(() => {});
}

/** Lets a bot reply to a message that mentions it. */
export async function invokeBot(
  conversationId: string,
  request: { botUserId: string; messageId: string },
): Promise<void> {
  await apiClient.post(apiPath`/conversations/${conversationId}/invoke-bot`, request, AUTH);
}

export async function listBotThreads(botUserId: string, chatId: string): Promise<BotThread[]> {
  const path = apiPath`/bot-platform/bots/by-user/${botUserId}/threads` + buildQueryString({ chatId });
  const { threads } = await apiClient.get<{ threads?: unknown }>(path, AUTH);
  return parseAll(threads ?? [], parseBotThread);
}

export async function createBotThread(botUserId: string, chatId: string, title: string): Promise<BotThread> {
  const path = apiPath`/bot-platform/bots/by-user/${botUserId}/threads`;
  return parseThreadResponse(await apiClient.post(path, { chatId, title }, AUTH));
}

export async function renameBotThread(
  botUserId: string,
  chatId: string,
  threadId: string,
  title: string,
): Promise<BotThread> {
  const path = apiPath`/bot-platform/bots/by-user/${botUserId}/threads/${threadId}/rename`;
  return parseThreadResponse(await apiClient.post(path, { chatId, title }, AUTH_IDEMPOTENT));
}

/** Deletes the thread with its messages. */
export async function deleteBotThread(botUserId: string, chatId: string, threadId: string): Promise<void> {
  const path = apiPath`/bot-platform/bots/by-user/${botUserId}/threads/${threadId}/delete`;
  await apiClient.post(path, { chatId }, AUTH);
}

const parseThreadResponse = (response: unknown) =>
  parseOne((response as { thread: unknown }).thread, parseBotThread);
