import { parseFeedPage, parseFeedPreferences, parseMutedSources } from '@/model/parsers/feed';
import { parseOne } from '@/model/parsers/parser';
import type { FeedPage, FeedPreferences, MutedFeedSources } from '@/model/types/feed';
import { AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';
import { buildQueryString } from './query-string';

const PAGE_TIMEOUT_MS = 15_000;

export interface FeedQuery {
  /** Omit it for entries of all spaces. */
  spaceId?: string | null;
  beforeSequence?: string | null;
  limit?: number;
}

export async function getFeed({ spaceId, beforeSequence, limit }: FeedQuery = {}): Promise<FeedPage> {
  const query = buildQueryString({ spaceId, beforeSequence, limit: limit || undefined });
  const response = await apiClient.get(`/feed${query}`, { ...AUTH, timeoutMs: PAGE_TIMEOUT_MS });
  return parseOne(response, parseFeedPage);
}

/** Returns the id of the chat with the user's own posts, creating the chat if necessary. */
export async function ensureMyFeedConversation(): Promise<string> {
  const { conversationId } = await apiClient.post<{ conversationId: string }>(
    '/feed/my',
    {},
    AUTH_IDEMPOTENT,
  );
  return conversationId;
}

/** Adds a group message to the feed or removes it. */
export async function setMessageInFeed(
  conversationId: string,
  messageId: string,
  isInFeed: boolean,
): Promise<void> {
  const path = apiPath`/conversations/${conversationId}/messages/${messageId}/feed`;
  if (isInFeed) await apiClient.put(path, {}, AUTH);
  else await ensureDeleted(path, AUTH);
}

export async function getFeedPreferences(): Promise<FeedPreferences> {
  return parseOne(await apiClient.get('/feed/preferences', AUTH), parseFeedPreferences);
}

/** Omitted fields stay unchanged. */
export async function updateFeedPreferences(changes: Partial<FeedPreferences>): Promise<void> {
  await apiClient.put('/feed/preferences', changes, AUTH);
}

export async function getMutedFeedSources(): Promise<MutedFeedSources> {
  return parseOne(await apiClient.get('/feed/muted', AUTH), parseMutedSources);
}
