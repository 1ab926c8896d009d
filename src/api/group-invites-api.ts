import { readInvitePreview, readInviteToken, readJoinStatus } from '@/model/readers/groups';
import { readOne } from '@/model/readers/reader';
import type { GroupInvitePreview, JoinStatus } from '@/model/types/groups';
import { AUTH, apiClient, REPEATABLE } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { settings } from '@/settings';

/** Every group and channel has one invite link. Errors from the API client are passed on unchanged. */

export interface InviteLink {
  token: string;
}

export async function getGroupInviteLink(conversationId: string): Promise<InviteLink> {
  return readOne(
    await apiClient.get(apiPath`/conversations/${conversationId}/invite-link`, AUTH),
    readInviteToken,
  );
}

/** Creates a new link and invalidates the previous one. */
export async function resetGroupInviteLink(conversationId: string): Promise<InviteLink> {
  const path = apiPath`/conversations/${conversationId}/invite-link/reset`;
  return readOne(await apiClient.post(path, undefined, AUTH), readInviteToken);
}

export async function getGroupInviteLinkByToken(token: string): Promise<GroupInvitePreview> {
  return readOne(await apiClient.get(apiPath`/group-invite-links/${token}`, AUTH), readInvitePreview);
}

export async function acceptGroupInviteLink(token: string): Promise<JoinStatus> {
  return readJoinStatus(
    await apiClient.post(apiPath`/group-invite-links/${token}/accept`, undefined, REPEATABLE),
  );
}

export const buildGroupInviteLinkUrl = (token: string) =>
  `${settings.shortLinkSite}/group-invite?token=${token}`;
