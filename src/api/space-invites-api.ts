/** Users join a space through a personal invitation or through its invite link. */
import { parseInviteToken } from '@/model/parsers/groups';
import { parseAll, parseOne } from '@/model/parsers/parser';
import { parseSpaceInvitePreview, parseSpaceJoinRequest } from '@/model/parsers/spaces';
import type { SpaceInvitePreview, SpaceJoinRequest } from '@/model/types/spaces';
import { AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { settings } from '@/settings';
import type { InviteLink } from './group-invites-api';

/** Lists the join requests sent by the user. */
export async function listMySpaceJoinRequests(): Promise<SpaceJoinRequest[]> {
  return parseAll(await apiClient.get('/space-join-requests/mine', AUTH), parseSpaceJoinRequest);
}

export async function getSpaceJoinRequest(requestId: string): Promise<SpaceJoinRequest> {
  return parseOne(
    await apiClient.get(apiPath`/space-join-requests/${requestId}`, AUTH),
    parseSpaceJoinRequest,
  );
}

export async function acceptSpaceJoinRequest(requestId: string): Promise<void> {
  await apiClient.post(apiPath`/space-join-requests/${requestId}/accept`, undefined, AUTH);
}

export async function declineSpaceJoinRequest(requestId: string): Promise<void> {
  await apiClient.post(apiPath`/space-join-requests/${requestId}/decline`, undefined, AUTH);
}

export async function revokeSpaceJoinRequest(requestId: string): Promise<void> {
  await apiClient.post(apiPath`/space-join-requests/${requestId}/revoke`, undefined, AUTH);
}

export async function getSpaceInviteLink(spaceId: string): Promise<InviteLink> {
  return parseOne(await apiClient.get(apiPath`/spaces/${spaceId}/invite-link`, AUTH), parseInviteToken);
}

/** Creates a new link and invalidates the previous one. */
export async function resetSpaceInviteLink(spaceId: string): Promise<InviteLink> {
  const path = apiPath`/spaces/${spaceId}/invite-link/reset`;
  return parseOne(await apiClient.post(path, undefined, AUTH), parseInviteToken);
}

export async function getSpaceInviteLinkByToken(token: string): Promise<SpaceInvitePreview> {
  return parseOne(await apiClient.get(apiPath`/space-invite-links/${token}`, AUTH), parseSpaceInvitePreview);
}

export async function acceptSpaceInviteLink(token: string): Promise<void> {
  await apiClient.post(apiPath`/space-invite-links/${token}/accept`, undefined, AUTH_IDEMPOTENT);
}

export const buildSpaceInviteLinkUrl = (token: string) =>
  `${settings.shortLinkSite}/space-invite?token=${token}`;
