/** Space endpoints of the server. They return the records themselves, without a wrapper object. */
import { encryptSpaceName } from '@/crypto/metadata';
import { parseAll, parseOne } from '@/model/parsers/parser';
import { parseAutoJoinGroup, parseSpace, parseSpaceMember } from '@/model/parsers/spaces';
import type { MemberRole } from '@/model/types/chats';
import type { AutoJoinGroup, Space, SpaceBotRight, SpaceMember, SpacePrefs } from '@/model/types/spaces';
import { ApiError, AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';
import { createDevLogger } from '@/tools/dev-logger';
import { loadAvatarFullCached, takeAvatarFull } from './profile-cache';

const log = createDevLogger('spaces-api');

export async function getSpaces(): Promise<Space[]> {
  return parseAll(await apiClient.get('/spaces', AUTH), parseSpace);
}

export async function getSpace(spaceId: string): Promise<Space> {
  return parseOne(await apiClient.get(apiPath`/spaces/${spaceId}`, AUTH), parseSpace);
}

export async function createSpace(name: string, avatarRef?: string | null): Promise<Space> {
  const { id } = parseOne(await apiClient.post('/spaces', {}, AUTH), parseSpace);
  try {
    // The name is encrypted for the space id, which is only known now.
    return await updateSpace(id, { name, avatarUri: avatarRef ?? undefined });
  } catch (error) {
    deleteSpace(id).catch((reason) => log('space without a name not deleted', { id, reason }));
    throw error;
  }
}

/** Omitted fields stay unchanged; an empty description removes it. */
export async function updateSpace(
  spaceId: string,
  changes: { name?: string; description?: string; avatarUri?: string | null },
): Promise<Space> {
  const body: Record<string, unknown> = {};
  const { name, avatarUri } = changes;
  if (name !== undefined) Object.assign(body, await encryptSpaceName(spaceId, name.trim()));
  const description = changes.description?.trim();
  if (description === '') body.descriptionCiphertext = '';
  if (description) {
    const encrypted = await encryptSpaceName(spaceId, description);
    body.descriptionCiphertext = encrypted.nameCiphertext;
    body.nameCryptoFormat = encrypted.nameCryptoFormat;
  }
  if (avatarUri !== undefined) {
    body.avatarRef = avatarUri;
    body.avatarFull = takeAvatarFull(avatarUri);
  }
  return parseOne(await apiClient.patch(apiPath`/spaces/${spaceId}`, body, AUTH), parseSpace);
}

export function getSpaceAvatarFull(spaceId: string, avatar: string): Promise<string | null> {
  return loadAvatarFullCached(
    `space:${spaceId}`,
    avatar,
    async () =>
      (await apiClient.get<{ avatar: string | null }>(apiPath`/spaces/${spaceId}/avatar-full`, AUTH)).avatar,
  );
}

export async function getSpaceMembers(spaceId: string): Promise<SpaceMember[]> {
  return parseAll(await apiClient.get(apiPath`/spaces/${spaceId}/members`, AUTH), parseSpaceMember);
}

/** Invites a person. A bot joins immediately, so a retry after a lost response finds it there already. */
export async function inviteSpaceMember(spaceId: string, userId: string): Promise<void> {
  try {
    await apiClient.post(apiPath`/spaces/${spaceId}/members`, { userId }, AUTH_IDEMPOTENT);
  } catch (error) {
    if (!(error instanceof ApiError && error.status === 409)) throw error;
  }
}

/** With the caller's own id, leaves the space. */
export async function removeSpaceMember(spaceId: string, userId: string): Promise<void> {
  await ensureDeleted(apiPath`/spaces/${spaceId}/members/${userId}`, AUTH);
}

export async function changeSpaceMemberRole(
  spaceId: string,
  userId: string,
  role: MemberRole,
  botRights?: SpaceBotRight[],
): Promise<SpaceMember> {
  const path = apiPath`/spaces/${spaceId}/members/${userId}/role`;
  return parseOne(await apiClient.patch(path, { role, botRights }, AUTH), parseSpaceMember);
}

/** At most 16 characters; null removes it. */
export async function setSpaceMemberTag(
  spaceId: string,
  userId: string,
  tag: string | null,
): Promise<SpaceMember> {
  const path = apiPath`/spaces/${spaceId}/members/${userId}/tag`;
  return parseOne(await apiClient.patch(path, { tag }, AUTH), parseSpaceMember);
}

export async function updateMySpaceDisplayName(spaceId: string, displayName: string): Promise<SpaceMember> {
  const path = apiPath`/spaces/${spaceId}/members/me/display-name`;
  return parseOne(await apiClient.patch(path, { displayName }, AUTH), parseSpaceMember);
}

/** Returns which of the caller's spaces a bot is in. `global` means that it can be found from anywhere. */
export async function getBotSpaceIds(botUserId: string): Promise<{ spaceIds: string[]; global: boolean }> {
  const { spaceIds, global = true } = await apiClient.get<{ spaceIds: string[]; global?: boolean }>(
    apiPath`/spaces/bots/${botUserId}/spaces`,
    AUTH,
  );
  return { spaceIds, global };
}

/** Deletes the space with its chats and groups for every member. */
export async function deleteSpace(spaceId: string): Promise<void> {
  await ensureDeleted(apiPath`/spaces/${spaceId}`, AUTH);
}

export async function postSpaceAnnouncement(spaceId: string, text: string): Promise<void> {
  await apiClient.post(apiPath`/spaces/${spaceId}/announce`, { text }, AUTH);
}

export async function listGroupsForAutoJoinPicker(spaceId: string): Promise<AutoJoinGroup[]> {
  return parseAll(await apiClient.get(apiPath`/spaces/${spaceId}/groups`, AUTH), parseAutoJoinGroup);
}

/** Replaces the whole selection. */
export async function setAutoJoinGroups(spaceId: string, groupIds: string[]): Promise<void> {
  await apiClient.patch(apiPath`/spaces/${spaceId}/auto-join-groups`, { groupIds }, AUTH);
}

export async function updateSpacePrefs(spaceId: string, prefs: SpacePrefs): Promise<void> {
  await apiClient.patch(apiPath`/spaces/${spaceId}/prefs`, prefs, AUTH);
}

export async function reorderSpaces(spaceIds: string[]): Promise<void> {
  await apiClient.patch('/spaces/reorder', { spaceIds }, AUTH);
}
