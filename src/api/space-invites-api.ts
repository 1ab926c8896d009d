import { readInviteToken } from '@/model/readers/groups';
import { readAll, readOne } from '@/model/readers/reader';
import { readSpaceInvitePreview, readSpaceJoinRequest } from '@/model/readers/spaces';
import type { SpaceInvitePreview, SpaceJoinRequest } from '@/model/types/spaces';
import { AUTH, apiClient, REPEATABLE } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { settings } from '@/settings';
import type { InviteLink } from './group-invites-api';

/** Users join a space through a personal invitation or through its invite link. */

/** Lists the join requests sent by the user. */
export async function listMySpaceJoinRequests(): Promise<SpaceJoinRequest[]> {
  return readAll(await apiClient.get('/space-join-requests/mine', AUTH), readSpaceJoinRequest);
}

export async function getSpaceJoinRequest(requestId: string): Promise<SpaceJoinRequest> {
  return readOne(await apiClient.get(apiPath`/space-join-requests/${requestId}`, AUTH), readSpaceJoinRequest);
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
  return readOne(await apiClient.get(apiPath`/spaces/${spaceId}/invite-link`, AUTH), readInviteToken);
}

/** Creates a new link and invalidates the previous one. */
export async function resetSpaceInviteLink(spaceId: string): Promise<InviteLink> {
  const path = apiPath`/spaces/${spaceId}/invite-link/reset`;
  return readOne(await apiClient.post(path, undefined, AUTH), readInviteToken);
}

export async function getSpaceInviteLinkByToken(token: string): Promise<SpaceInvitePreview> {
  return readOne(await apiClient.get(apiPath`/space-invite-links/${token}`, AUTH), readSpaceInvitePreview);
}

export async function acceptSpaceInviteLink(token: string): Promise<void> {
  await apiClient.post(apiPath`/space-invite-links/${token}/accept`, undefined, REPEATABLE);
}

export const buildSpaceInviteLinkUrl = (token: string) =>
  `${settings.shortLinkSite}/space-invite?token=${token}`;
