/** Topics of a group. Their titles are encrypted like the group's own title. */
import { decryptTopicTitle, encryptTopicTitle } from '@/crypto/metadata';
import { parseTopic } from '@/model/parsers/groups';
import { parseAll, parseOne } from '@/model/parsers/parser';
import type { GroupTopic, WireTopic } from '@/model/types/groups';
import { ApiError, AUTH, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('topics');

async function decryptTopic(conversationId: string, topic: WireTopic): Promise<GroupTopic> {
  const { id, titleCiphertext, iconEmoji, createdBy, closedAt, createdAt } = topic;
  const title = await decryptTopicTitle(conversationId, titleCiphertext).catch(() => null);
  return { id, title: title ?? 'Тема', iconEmoji, createdBy, closed: closedAt !== null, createdAt };
}

/** Returns an empty list if the server does not support topics. */
export async function listGroupTopics(conversationId: string): Promise<GroupTopic[]> {
  try {
    const path = apiPath`/conversations/${conversationId}/topics`;
    const { topics } = await apiClient.get<{ topics: unknown }>(path, AUTH);
    return await Promise.all(
      parseAll(topics, parseTopic).map((topic) => decryptTopic(conversationId, topic)),
    );
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return [];
    throw error;
  }
}

export async function createGroupTopic(
  conversationId: string,
  title: string,
  iconEmoji?: string | null,
): Promise<GroupTopic> {
  const titleCiphertext = await encryptTopicTitle(conversationId, title);
  const body = { titleCiphertext, iconEmoji: iconEmoji || undefined };
  const path = apiPath`/conversations/${conversationId}/topics`;
  const response = await apiClient.post<{ topic: unknown }>(path, body, { ...AUTH, idempotencyKey: title });
  const topic = parseOne(response.topic, parseTopic);
  log('created', { conversationId, topicId: topic.id });
  return decryptTopic(conversationId, topic);
}

/** Omitted fields stay unchanged; null removes the emoji. */
export async function updateGroupTopic(
  conversationId: string,
  topicId: string,
  { title, ...changes }: { title?: string; iconEmoji?: string | null; closed?: boolean },
): Promise<GroupTopic> {
  const encryptedTitle =
    title === undefined ? null : { titleCiphertext: await encryptTopicTitle(conversationId, title) };
  const path = apiPath`/conversations/${conversationId}/topics/${topicId}`;
  const response = await apiClient.patch<{ topic: unknown }>(path, { ...changes, ...encryptedTitle }, AUTH);
  return decryptTopic(conversationId, parseOne(response.topic, parseTopic));
}

/** The topic's messages stay in the group. */
export async function deleteGroupTopic(conversationId: string, topicId: string): Promise<void> {
  await ensureDeleted(apiPath`/conversations/${conversationId}/topics/${topicId}`, AUTH);
}
