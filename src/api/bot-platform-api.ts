import { readBotInfo, readBotThread, readCallbackAnswer, readInlineAnswer } from '@/model/readers/bots';
import { readAll, readOne } from '@/model/readers/reader';
import type { BotCallbackAnswer, BotInfo, BotThread, InlineQueryAnswer } from '@/model/types/bots';
import { AUTH, apiClient, REPEATABLE } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { queryText } from './query-text';

/** Some fields may depend on the chat. */
export async function getBotInfo(botUserId: string, chatId?: string): Promise<BotInfo> {
  const path = apiPath`/bot-platform/bots/by-user/${botUserId}` + queryText({ chatId });
  return readOne((await apiClient.get<{ bot: unknown }>(path, AUTH)).bot, readBotInfo);
}

/** A blocked bot receives nothing through the bot platform either. */
export async function setBotBlocked(botUserId: string, blocked: boolean): Promise<void> {
  await apiClient.post(apiPath`/bot-platform/bots/by-user/${botUserId}/block`, { blocked }, REPEATABLE);
}

export async function pressInlineButton(press: {
  chatId: string;
  messageId: string;
  data: string;
}): Promise<BotCallbackAnswer> {
  const { answer } = await apiClient.post<{ answer?: unknown }>('/bot-platform/callback', press, AUTH);
  return readCallbackAnswer(answer) ?? {};
}

export async function queryInlineBot(question: {
  botUserId: string;
  query: string;
  chatType: 'private' | 'group';
}): Promise<InlineQueryAnswer> {
  return readOne(await apiClient.post('/bot-platform/inline/query', question, REPEATABLE), readInlineAnswer);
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
  call: { botUserId: string; messageId: string },
): Promise<void> {
  await apiClient.post(apiPath`/conversations/${conversationId}/invoke-bot`, call, AUTH);
}

export async function listBotThreads(botUserId: string, chatId: string): Promise<BotThread[]> {
  const path = apiPath`/bot-platform/bots/by-user/${botUserId}/threads` + queryText({ chatId });
  const { threads } = await apiClient.get<{ threads?: unknown }>(path, AUTH);
  return readAll(threads ?? [], readBotThread);
}

export async function createBotThread(botUserId: string, chatId: string, title: string): Promise<BotThread> {
  const path = apiPath`/bot-platform/bots/by-user/${botUserId}/threads`;
  return readThread(await apiClient.post(path, { chatId, title }, AUTH));
}

export async function renameBotThread(
  botUserId: string,
  chatId: string,
  threadId: string,
  title: string,
): Promise<BotThread> {
  const path = apiPath`/bot-platform/bots/by-user/${botUserId}/threads/${threadId}/rename`;
  return readThread(await apiClient.post(path, { chatId, title }, REPEATABLE));
}

/** Deletes the thread with its messages. */
export async function deleteBotThread(botUserId: string, chatId: string, threadId: string): Promise<void> {
  const path = apiPath`/bot-platform/bots/by-user/${botUserId}/threads/${threadId}/delete`;
  await apiClient.post(path, { chatId }, AUTH);
}

const readThread = (answer: unknown) => readOne((answer as { thread: unknown }).thread, readBotThread);
