import { parseOpenedMiniApp } from '@/model/parsers/bots';
import { parseOne } from '@/model/parsers/parser';
import type { MiniAppLaunchRequest, OpenedMiniApp } from '@/model/types/bots';
import { AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { settings } from '@/settings';
import { parseUrl } from '@/tools/parse-url';

/** After this time, the copy on the device is used. */
const OPEN_TIMEOUT_MS = 12_000;
/** The server holds the request open for up to 30 s. */
const ANSWERED_TIMEOUT_MS = 35_000;

export async function requestMiniApp(request: MiniAppLaunchRequest): Promise<OpenedMiniApp> {
  const { botUserId, source, chatId, messageId, buttonIndex, startParam } = request;
  const body = {
    botUserId,
    source,
    chatId: chatId || undefined,
    messageId: messageId || undefined,
    buttonIndex,
    startParam: startParam || undefined,
  };
  const options = { ...AUTH_IDEMPOTENT, timeoutMs: OPEN_TIMEOUT_MS };
  return parseOne(await apiClient.post('/bot-platform/web-app/open', body, options), parseOpenedMiniApp);
}

export async function sendMiniAppData(sessionId: string, data: string): Promise<void> {
  await apiClient.post('/bot-platform/web-app/data', { sessionId, data }, AUTH);
}

/** Returns whether the bot has answered the session, which ends it. Call again after each `false`. */
export async function waitMiniAppAnswered(sessionId: string, signal?: AbortSignal): Promise<boolean> {
  const path = apiPath`/bot-platform/web-app/${sessionId}/status`;
  const { answered } = await apiClient.get<{ answered?: unknown }>(path, {
    ...AUTH,
    timeoutMs: ANSWERED_TIMEOUT_MS,
    signal,
  });
  return answered === true;
}

/** Methods and parameters are passed on from the page unchanged. */
export async function miniAppStorage(botUserId: string, method: string, params: unknown): Promise<unknown> {
  const body = { botUserId, method, params };
  return (await apiClient.post<{ result?: unknown }>('/bot-platform/web-app/storage', body, AUTH_IDEMPOTENT))
    .result;
}

export function resolveMiniAppUrl(url: string): string {
  if (!url.startsWith('/')) return url;
  return parseUrl(url, settings.apiBaseUrl)?.href ?? url;
}

export function isOwnApiUrl(url: string): boolean {
  const apiUrl = parseUrl(settings.apiBaseUrl);
  return apiUrl !== null && parseUrl(url)?.origin === apiUrl.origin;
}

/** Returns whether the user has accepted the terms of use for all mini apps, on any device. */
export async function hasAcceptedMiniAppTerms(): Promise<boolean> {
  const { accepted } = await apiClient.get<{ accepted?: unknown }>('/users/me/mini-app-consent', AUTH);
  return accepted === true;
}

export async function acceptMiniAppTerms(): Promise<void> {
  await apiClient.post('/users/me/mini-app-consent', {}, AUTH_IDEMPOTENT);
}
