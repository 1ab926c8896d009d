import { parseCall, parseCallHistory, parseDialResult } from '@/model/parsers/calls';
import { parseOne } from '@/model/parsers/parser';
import type { CallHistoryPage, CallRecord, DialByPhoneResult } from '@/model/types/calls';
import { AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';
import { buildQueryString } from './query-string';

/** Newest first. `before` is the `nextCursor` of the previous page, or the `createdAt` of a call. */
export async function getCallHistory({
  before,
  limit,
}: {
  before?: string;
  limit?: number;
} = {}): Promise<CallHistoryPage> {
  const path = `/calls${buildQueryString({ before, limit: limit || null })}`;
  return parseOne(await apiClient.get(path, AUTH), parseCallHistory);
}

export async function getCall(callId: string): Promise<CallRecord> {
  return parseOne((await apiClient.get<{ call: unknown }>(apiPath`/calls/${callId}`, AUTH)).call, parseCall);
}

export async function deleteCallFromHistory(callId: string): Promise<void> {
  await ensureDeleted(apiPath`/calls/${callId}`, AUTH);
}

export async function clearCallHistory(): Promise<void> {
  await ensureDeleted('/calls', AUTH);
}

/** Finds the user with this number, and the chat to call them in. */
export async function dialByPhone(phone: string): Promise<DialByPhoneResult> {
  return parseDialResult(await apiClient.post('/calls/dial-by-phone', { phone }, AUTH_IDEMPOTENT));
}
