/** Conversation endpoints of the server. Errors from the API client are passed on unchanged. */
import { serverNow } from '@/core/clock';
import { throwInDecoyMode } from '@/core/current-account';
import { requireEncryption } from '@/crypto/e2e-state';
import {
  decryptGroupDescription,
  decryptGroupTitle,
  encryptGroupDescription,
  encryptGroupTitle,
} from '@/crypto/metadata';
import { parseChat, parseChatCard, parseJoinRequest, parseMember } from '@/model/parsers/chats';
import { listOr, parseAll, parseOne } from '@/model/parsers/parser';
import type {
  ConversationCard,
  ConversationDetail,
  ConversationMember,
  ConversationPrefs,
  JoinRequest,
  MemberRole,
  TopicsLayout,
} from '@/model/types/chats';
import { randomUuid } from '@/platform/random';
import {
  AUTH,
  AUTH_IDEMPOTENT,
  AUTH_IN_DECOY_MODE,
  apiClient,
  isTransientNetworkError,
} from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';
import {
  listLocalConversationIds,
  setLocalConversationDiscussionsEnabled,
  setLocalConversationTopics,
} from '@/storage/conversations';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { loadAvatarFullCached, takeAvatarFull } from './profile-cache';
import { buildQueryString } from './query-string';
import { createUntitledGroupCleaner } from './untitled-groups';

const log = createDevLogger('conversations-api');

/** Raw responses, not yet validated. */
interface ConversationResponse {
  conversation: unknown;
}
interface ListResponse {
  conversations: unknown;
  systemStreams?: unknown;
}

/** Not repeatable: each of these changes creates a new version, or a notice in the chat. */
const AUTH_NOT_IDEMPOTENT = { ...AUTH, isIdempotent: false };

const parseChatResponse = ({ conversation }: ConversationResponse) => parseOne(conversation, parseChat);

// Lists and single chats

export async function getConversations(archived = false): Promise<ConversationDetail[]> {
  const path = `/conversations${buildQueryString({ archived: archived || undefined })}`;
  return parseAll((await apiClient.get<ListResponse>(path, AUTH)).conversations, parseChat);
}

/** Lists the hidden folder. Null if the server does not support it and returns the regular list. */
export async function getSecretConversations(): Promise<ConversationDetail[] | null> {
  const response = await apiClient.get<ListResponse>('/conversations?secret=true', AUTH);
  const conversations = parseAll(response.conversations, parseChat);
  return conversations.every(({ secret }) => secret === true) ? conversations : null;
}

export async function getConversationsWithSystem(): Promise<{
  conversations: ConversationDetail[];
  systemStreams: ConversationDetail[] | null;
}> {
  const response = await apiClient.get<ListResponse>('/conversations?includeSystem=true', AUTH);
  return {
    conversations: parseAll(response.conversations, parseChat),
    systemStreams: listOr(null, parseChat)(response.systemStreams),
  };
}

async function fetchConversation(path: string): Promise<ConversationDetail> {
  const conversation = parseChatResponse(await apiClient.get(path, AUTH));
  if (conversation.e2eKeyVersion) requireEncryption(conversation.id);
  return conversation;
}

export async function getConversation(id: string): Promise<ConversationDetail> {
  return fetchConversation(apiPath`/conversations/${id}`);
}

/** Returns the chat with the system notices of a space. */
export function getSystemStream(spaceId?: string): Promise<ConversationDetail> {
  return fetchConversation(`/conversations/system${buildQueryString({ spaceId })}`);
}

export function getSavedConversation(spaceId?: string): Promise<ConversationDetail> {
  return fetchConversation(`/conversations/saved${buildQueryString({ spaceId })}`);
}

/** Lists the groups and channels of a space that the caller may join. */
export async function listOpenGroups(spaceId: string): Promise<ConversationCard[]> {
  const path = `/conversations/open-groups${buildQueryString({ spaceId })}`;
  return parseAll((await apiClient.get<ListResponse>(path, AUTH)).conversations, parseChatCard);
}

export async function resolveChannelByUsername(username: string): Promise<ConversationCard> {
  const path = apiPath`/conversations/by-channel-username/${username}`;
  return parseOne(await apiClient.get(path, AUTH), parseChatCard);
}

/** Returns the existing chat if there is one. */
export async function createDirectConversation(
  userId: string,
  spaceId?: string,
): Promise<ConversationDetail> {
  const body = { userId, spaceId };
  return parseChatResponse(await apiClient.post('/conversations/direct', body, AUTH_IDEMPOTENT));
}

// The caller's own settings and history

export async function updateConversationPrefs(id: string, prefs: ConversationPrefs): Promise<void> {
  await apiClient.patch(apiPath`/conversations/${id}/prefs`, prefs, AUTH_IN_DECOY_MODE);
}

/** Null switches the timer off. With `applyToHistory` it also applies to existing messages. */
export async function setConversationAutoDelete(
  id: string,
  seconds: number | null,
  applyToHistory = false,
): Promise<ConversationDetail> {
  const path = apiPath`/conversations/${id}/auto-delete`;
  return parseChatResponse(await apiClient.patch(path, { seconds, applyToHistory }, AUTH_NOT_IDEMPOTENT));
}

export async function getUnseenReactionMessageIds(id: string): Promise<string[]> {
  const path = apiPath`/conversations/${id}/reactions/unseen`;
  return (await apiClient.get<{ messageIds?: string[] }>(path, AUTH)).messageIds ?? [];
}

/** Marks all reactions as seen if `messageIds` is omitted. */
export async function markConversationReactionsSeen(id: string, messageIds?: string[]): Promise<void> {
  await apiClient.post(
    apiPath`/conversations/${id}/reactions/seen`,
    messageIds ? { messageIds } : {},
    AUTH_IDEMPOTENT,
  );
}

/** Clears the history for the caller only. */
export async function clearConversationHistory(id: string): Promise<void> {
  await apiClient.post(apiPath`/conversations/${id}/clear-history`, undefined, AUTH_IDEMPOTENT);
}

/** Deletes the direct chat for both users. */
export async function deleteConversationForAll(id: string): Promise<void> {
  await apiClient.post(apiPath`/conversations/${id}/delete-for-all`, undefined, AUTH_IDEMPOTENT);
}

// Groups and channels

export interface NewGroup {
  title: string;
  description?: string;
  avatarRef?: string | null;
  memberIds: string[];
  spaceId?: string | null;
  isOpen?: boolean;
  isChannel?: boolean;
  channelUsername?: string;
}

const untitledGroups = createUntitledGroupCleaner({
  list: () => getConversations(),
  get: (id) => getConversation(id),
  remove: (id) => deleteGroupConversation(id),
});

/** Creates a group or channel. A failed attempt leaves nothing behind, even if only the response is lost. */
export const createGroupConversation = (input: NewGroup): Promise<ConversationDetail> =>
  untitledGroups.createAfterCleanup(JSON.stringify(input), () => createTitledGroup(input));

async function createTitledGroup(input: NewGroup): Promise<ConversationDetail> {
  const { title, avatarRef, memberIds, spaceId, isOpen, isChannel, channelUsername } = input;
  const body = {
    avatarRef: avatarRef ?? undefined,
    avatarFull: takeAvatarFull(avatarRef),
    memberIds,
    spaceId: spaceId ?? undefined,
    isChannel: isChannel || undefined,
    channelUsername: channelUsername || undefined,
  };
  throwInDecoyMode();
  const knownIds = await listLocalConversationIds();
  // Earlier attempts have been removed, so this is a separate request, not a retry.
  const response = await apiClient
    .post<ConversationResponse>('/conversations/group', body, { ...AUTH, idempotencyKey: randomUuid() })
    .catch((error) => {
      if (isTransientNetworkError(error))
        untitledGroups.addLostRequest({ isChannel: isChannel === true, knownIds, failedAt: serverNow() });
      throw error;
    });
  const { id } = parseChatResponse(response);
  try {
    // The title and description are encrypted for the group id, which is only known now.
    const encryptedTitle = await encryptGroupTitle(id, 1, title, isOpen);
    const description = input.description?.trim();
    const encryptedDescription = description
      ? await encryptGroupDescription(id, 1, description, isOpen)
      : null;
    return await patchMetadata(id, {
      ...encryptedTitle,
      descriptionCiphertext: encryptedDescription?.descriptionCiphertext,
      isOpen,
    });
  } catch (error) {
    untitledGroups.addUntitled(id, JSON.stringify(input));
    throw error;
  }
}

async function patchMetadata(id: string, patch: object): Promise<ConversationDetail> {
  const path = apiPath`/conversations/${id}/metadata`;
  return parseChatResponse(await apiClient.patch(path, patch, AUTH_NOT_IDEMPOTENT));
}

export interface GroupChange {
  title?: string;
  description?: string;
  avatarRef?: string | null;
  isOpen?: boolean;
  discussionsEnabled?: boolean;
  historyVisibleToNewMembers?: boolean;
  joinRequestsEnabled?: boolean;
  topicsEnabled?: boolean;
  topicsLayout?: TopicsLayout;
}

const groupChanges = createKeyedQueue();

/**
 * Changes the settings of a group. Every change increments the version that the title is encrypted for, so
 * the title is always sent along: the new one, or else the server's current one, because an older one would
 * undo another admin's edit.
 * `fallbackTitle` is used only if the server's title cannot be decrypted.
 */
export function changeGroup(
  id: string,
  change: GroupChange,
  fallbackTitle?: string,
): Promise<ConversationDetail> {
  return groupChanges(id, async () => {
    const { title, description, ...settings } = change;
    const group = await getConversation(id);
    const currentTitle = title ?? ((await readGroupTitle(group)) || fallbackTitle);
    if (!currentTitle) throw new Error('the group title could not be decrypted');
    const version = getNextVersion(group);
    const isOpen = settings.isOpen ?? group.isOpen ?? false;
    const encryptedTitle = await encryptGroupTitle(id, version, currentTitle, isOpen);
    // Opening or closing a group changes the metadata format, so the description has to be converted, too.
    const changesFormat = encryptedTitle.metadataCryptoFormat !== group.metadataCryptoFormat;
    const currentDescription = description ?? (changesFormat ? await readGroupDescription(group) : null);
    const encryptedDescription =
      currentDescription === null
        ? null
        : await encryptGroupDescription(id, version, currentDescription, isOpen);
    const changed = await patchMetadata(id, {
      ...encryptedTitle,
      descriptionCiphertext: encryptedDescription?.descriptionCiphertext,
      ...settings,
      avatarFull: takeAvatarFull(settings.avatarRef),
    });
    storeSettingsLocally(id, settings, changed);
    return changed;
  });
}

const readGroupTitle = ({ id, title, titleCiphertext }: ConversationDetail) =>
  titleCiphertext ? decryptGroupTitle(id, titleCiphertext) : title;

const readGroupDescription = async ({ id, descriptionCiphertext }: ConversationDetail) =>
  descriptionCiphertext ? decryptGroupDescription(id, descriptionCiphertext) : null;

const getNextVersion = ({ metadataVersion }: ConversationDetail) => (metadataVersion ?? 0) + 1;

/** The server already has the change. If a local write fails, the next chat list brings it. */
function storeSettingsLocally(
  id: string,
  change: GroupChange,
  { topicsEnabled, topicsLayout }: ConversationDetail,
) {
  const logFailure = (error: unknown) => log('group setting not stored locally', { error });
  if (change.discussionsEnabled !== undefined) {
    setLocalConversationDiscussionsEnabled(id, change.discussionsEnabled).catch(logFailure);
  }
  const changesTopics = change.topicsEnabled !== undefined || change.topicsLayout !== undefined;
  if (changesTopics && topicsEnabled !== undefined) {
    setLocalConversationTopics(id, topicsEnabled, topicsLayout ?? 'tabs').catch(logFailure);
  }
}

/**
 * Encrypts an old group's title and description with its chat key, or decrypts those of an open group. Never
 * rejects.
 */
export async function upgradeGroupMetadataIfNeeded(detail: ConversationDetail): Promise<void> {
  const { id, type, e2eKeyVersion, metadataCryptoFormat, titleCiphertext, myRole } = detail;
  const isOpen = detail.isOpen ?? false;
  const isEncrypted = metadataCryptoFormat === 'KEY_V2';
  const hasRightFormat = isEncrypted !== isOpen; // only closed groups encrypt with their chat key
  if (type !== 'group' || !e2eKeyVersion || hasRightFormat || !titleCiphertext) return;
  if (myRole !== 'OWNER' && myRole !== 'ADMIN') return;
  try {
    const title = await decryptGroupTitle(id, titleCiphertext);
    if (title === null) return;
    const description = await readGroupDescription(detail);
    const version = getNextVersion(detail);
    const encryptedTitle = await encryptGroupTitle(id, version, title, isOpen);
    if (encryptedTitle.metadataCryptoFormat === metadataCryptoFormat) return;
    const encryptedDescription =
      description === null ? null : await encryptGroupDescription(id, version, description, isOpen);
    await patchMetadata(id, {
      ...encryptedTitle,
      descriptionCiphertext: encryptedDescription?.descriptionCiphertext,
      reencryptOnly: true,
    });
  } catch (error) {
    log('group metadata upgrade skipped', { id, error });
  }
}

/** Deletes the group and its history for every member. */
export async function deleteGroupConversation(id: string): Promise<void> {
  await ensureDeleted(apiPath`/conversations/${id}`, AUTH);
}

/** "pending" means that the administrators have to approve the request. */
export async function joinOpenGroup(id: string): Promise<'joined' | 'pending'> {
  const path = apiPath`/conversations/${id}/join`;
  const response = await apiClient.post<{ status?: 'joined' | 'pending' } | undefined>(
    path,
    undefined,
    AUTH_IDEMPOTENT,
  );
  return response?.status ?? 'joined';
}

/** The reason "invalid" means a malformed name; any other reason means that the name is taken. */
export async function checkChannelUsername(
  username: string,
  conversationId?: string,
): Promise<{ available: boolean; reason?: string }> {
  return apiClient.get(
    `/conversations/channel-username/check${buildQueryString({ username, conversationId })}`,
    AUTH,
  );
}

export async function setChannelUsername(id: string, username: string): Promise<ConversationDetail> {
  const path = apiPath`/conversations/${id}/channel-username`;
  return parseChatResponse(await apiClient.patch(path, { username }, AUTH));
}

export function getConversationAvatarFull(id: string, avatar: string): Promise<string | null> {
  return loadAvatarFullCached(
    `conversation:${id}`,
    avatar,
    async () =>
      (await apiClient.get<{ avatar: string | null }>(apiPath`/conversations/${id}/avatar-full`, AUTH))
        .avatar,
  );
}

// Members and join requests

const parseMemberResponse = ({ member }: { member: unknown }) => parseOne(member, parseMember);

export async function getConversationMembers(id: string): Promise<ConversationMember[]> {
  const path = apiPath`/conversations/${id}/members`;
  return parseAll((await apiClient.get<{ members: unknown }>(path, AUTH)).members, parseMember);
}

export async function addConversationMember(id: string, userId: string): Promise<ConversationMember> {
  const path = apiPath`/conversations/${id}/members`;
  return parseMemberResponse(await apiClient.post(path, { userId }, AUTH));
}

/** With the caller's own id, leaves the group or channel. */
export async function removeConversationMember(id: string, userId: string): Promise<void> {
  await ensureDeleted(apiPath`/conversations/${id}/members/${userId}`, AUTH);
}

export async function changeConversationMemberRole(
  id: string,
  userId: string,
  role: MemberRole,
  botRights?: string[],
): Promise<ConversationMember> {
  const path = apiPath`/conversations/${id}/members/${userId}/role`;
  return parseMemberResponse(await apiClient.patch(path, { role, botRights }, AUTH));
}

/** At most 16 characters; null removes it. */
export async function setConversationMemberTag(
  id: string,
  userId: string,
  tag: string | null,
): Promise<ConversationMember> {
  const path = apiPath`/conversations/${id}/members/${userId}/tag`;
  return parseMemberResponse(await apiClient.patch(path, { tag }, AUTH));
}

export async function listJoinRequests(id: string): Promise<JoinRequest[]> {
  const path = apiPath`/conversations/${id}/join-requests`;
  return parseAll((await apiClient.get<{ requests: unknown }>(path, AUTH)).requests, parseJoinRequest);
}

export async function approveJoinRequest(id: string, userId: string): Promise<void> {
  await apiClient.post(apiPath`/conversations/${id}/join-requests/${userId}/approve`, undefined, AUTH);
}

export async function declineJoinRequest(id: string, userId: string): Promise<void> {
  await apiClient.post(
    apiPath`/conversations/${id}/join-requests/${userId}/decline`,
    undefined,
    AUTH_IDEMPOTENT,
  );
}

export async function approveAllJoinRequests(id: string): Promise<void> {
  await apiClient.post(apiPath`/conversations/${id}/join-requests/approve-all`, undefined, AUTH_IDEMPOTENT);
}

// Pinned messages

export async function pinMessage(conversationId: string, messageId: string): Promise<void> {
  await apiClient.post(apiPath`/conversations/${conversationId}/pin`, { messageId }, AUTH_IDEMPOTENT);
}

export async function unpinMessage(conversationId: string, messageId: string): Promise<void> {
  await apiClient.post(apiPath`/conversations/${conversationId}/unpin`, { messageId }, AUTH_IDEMPOTENT);
}

export async function unpinAllMessages(conversationId: string): Promise<void> {
  await apiClient.post(apiPath`/conversations/${conversationId}/unpin-all`, undefined, AUTH_IDEMPOTENT);
}
