import { readFeedPage, readFeedPreferences, readMutedSources } from '@/model/readers/feed';
import { readOne } from '@/model/readers/reader';
import type { FeedPage, FeedPreferences, MutedFeedSources } from '@/model/types/feed';
import { AUTH, apiClient, REPEATABLE } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/lost-answers';
import { queryText } from './query-text';

const PAGE_TIMEOUT_MS = 15_000;

export interface FeedQuery {
  /** Without it the entries of all spaces come. */
  spaceId?: string | null;
  beforeSequence?: string | null;
  limit?: number;
}

export async function getFeed({ spaceId, beforeSequence, limit }: FeedQuery = {}): Promise<FeedPage> {
  const query = queryText({ spaceId, beforeSequence, limit: limit || undefined });
  const answer = await apiClient.get(`/feed${query}`, { ...AUTH, timeoutMs: PAGE_TIMEOUT_MS });
  return readOne(answer, readFeedPage);
}

/** The chat in which the user's own posts lie; made when he has none yet. */
export async function ensureMyFeedConversation(): Promise<string> {
  const { conversationId } = await apiClient.post<{ conversationId: string }>('/feed/my', {}, REPEATABLE);
  return conversationId;
}

/** Puts a group's message into the feed, or takes it out. */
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
  return readOne(await apiClient.get('/feed/preferences', AUTH), readFeedPreferences);
}

/** A field that is left out stays as it is. */
export async function updateFeedPreferences(changes: Partial<FeedPreferences>): Promise<void> {
  await apiClient.put('/feed/preferences', changes, AUTH);
}

export async function getMutedFeedSources(): Promise<MutedFeedSources> {
  return readOne(await apiClient.get('/feed/muted', AUTH), readMutedSources);
}
