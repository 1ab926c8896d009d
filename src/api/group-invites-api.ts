/** Every group and channel has one invite link. Errors from the API client are passed on unchanged. */
import { parseInvitePreview, parseInviteToken, parseJoinStatus } from '@/model/parsers/groups';
import { parseOne } from '@/model/parsers/parser';
import type { GroupInvitePreview, JoinStatus } from '@/model/types/groups';
import { AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { settings } from '@/settings';

export interface InviteLink {
  token: string;
}

export async function getGroupInviteLink(conversationId: string): Promise<InviteLink> {
  return parseOne(
    await apiClient.get(apiPath`/conversations/${conversationId}/invite-link`, AUTH),
    parseInviteToken,
  );
}

/** Creates a new link and invalidates the previous one. */
export async function resetGroupInviteLink(conversationId: string): Promise<InviteLink> {
  const path = apiPath`/conversations/${conversationId}/invite-link/reset`;
  return parseOne(await apiClient.post(path, undefined, AUTH), parseInviteToken);
}

export async function getGroupInviteLinkByToken(token: string): Promise<GroupInvitePreview> {
  return parseOne(await apiClient.get(apiPath`/group-invite-links/${token}`, AUTH), parseInvitePreview);
}

export async function acceptGroupInviteLink(token: string): Promise<JoinStatus> {
  return parseJoinStatus(
    await apiClient.post(apiPath`/group-invite-links/${token}/accept`, undefined, AUTH_IDEMPOTENT),
  );
}

export const buildGroupInviteLinkUrl = (token: string) =>
  `${settings.shortLinkSite}/group-invite?token=${token}`;
