import { readCall, readCallHistory, readDialAnswer } from '@/model/readers/calls';
import { readOne } from '@/model/readers/reader';
import type { CallHistoryPage, CallRecord, DialByPhoneResult } from '@/model/types/calls';
import { AUTH, apiClient, REPEATABLE } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/lost-answers';
import { queryText } from './query-text';

/** Newest first. `before` is the `nextCursor` of the previous page, or the `createdAt` of a call. */
export async function getCallHistory({
  before,
  limit,
}: {
  before?: string;
  limit?: number;
} = {}): Promise<CallHistoryPage> {
  const path = `/calls${queryText({ before, limit: limit || null })}`;
  return readOne(await apiClient.get(path, AUTH), readCallHistory);
}

export async function getCall(callId: string): Promise<CallRecord> {
  return readOne((await apiClient.get<{ call: unknown }>(apiPath`/calls/${callId}`, AUTH)).call, readCall);
}

export async function deleteCallFromHistory(callId: string): Promise<void> {
  await ensureDeleted(apiPath`/calls/${callId}`, AUTH);
}

export async function clearCallHistory(): Promise<void> {
  await ensureDeleted('/calls', AUTH);
}

/** Finds the user with this number, and the chat to call them in. */
export async function dialByPhone(phone: string): Promise<DialByPhoneResult> {
  return readDialAnswer(await apiClient.post('/calls/dial-by-phone', { phone }, REPEATABLE));
}
