import { createSignInCheck } from '@/core/account-scope';
import { parseAll, parseOne } from '@/model/parsers/parser';
import { parsePerson, parsePhoneMatch, parseProfile, parseSessionUser } from '@/model/parsers/people';
import { isPlausiblePhone } from '@/model/phone';
import type { PhoneMatch, PrivacySettings, PublicProfile, UserSummary } from '@/model/types/people';
import type { SessionUser } from '@/model/types/session';
import { AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { createDevLogger } from '@/tools/dev-logger';
import { loadAvatarFullCached, rememberProfile, takeAvatarFull } from './profile-cache';
import { buildQueryString } from './query-string';

const log = createDevLogger('users-api');

export interface ProfilePatch {
  displayName?: string;
  username?: string;
  avatar?: string | null;
  bio?: string;
  /** YYYY-MM-DD, or empty for none. */
  birthday?: string;
  phone?: string;
  discoverEnabled?: boolean;
}

/** Finds people and bots by the start of a name, or by a complete email address or phone number. */
export async function searchUsers(
  query: string,
  options: { spaceId?: string; forInvite?: boolean } = {},
): Promise<UserSummary[]> {
  const text = query.trim();
  if (!text) return [];
  const parameters = buildQueryString({
    email: text,
    username: text,
    name: text,
    phone: isPlausiblePhone(text) ? text : undefined,
    spaceId: options.spaceId,
    forInvite: options.forInvite || undefined,
  });
  try {
    const { users } = await apiClient.get<{ users: unknown }>(`/users/search${parameters}`, AUTH);
    return parseAll(users, parsePerson);
  } catch (error) {
    log('searchUsers: failed', { error });
    throw error;
  }
}

export async function getSuggestedBotsPage(
  limit: number,
  offset: number,
): Promise<{ users: UserSummary[]; hasMore: boolean }> {
  const path = `/users/suggested-bots${buildQueryString({ limit, offset })}`;
  const { users, hasMore } = await apiClient.get<{ users: unknown; hasMore?: boolean }>(path, AUTH);
  return { users: parseAll(users, parsePerson), hasMore: hasMore === true };
}

export async function getSuggestedBots(limit = 2): Promise<UserSummary[]> {
  return (await getSuggestedBotsPage(limit, 0)).users;
}

export interface SimilarBots {
  users: UserSummary[];
  total: number;
  /** Bot id to number of users. */
  userCounts: Record<string, number>;
}

export async function getSimilarBots(userId: string, limit: number, offset = 0): Promise<SimilarBots> {
  const path = apiPath`/users/${userId}/similar-bots` + buildQueryString({ limit, offset });
  const { users = [], total = 0, userCounts = {} } = await apiClient.get<Partial<SimilarBots>>(path, AUTH);
  return { users: parseAll(users, parsePerson), total, userCounts };
}

export function getUserAvatarFull(userId: string, avatar: string): Promise<string | null> {
  return loadAvatarFullCached(
    `user:${userId}`,
    avatar,
    async () =>
      (await apiClient.get<{ avatar: string | null }>(apiPath`/users/${userId}/avatar-full`, AUTH)).avatar,
  );
}

export async function updateMyProfile(patch: ProfilePatch): Promise<SessionUser> {
  const body = { ...patch, avatarFull: takeAvatarFull(patch.avatar) };
  const { user } = await apiClient.patch<{ user: unknown }>('/users/me', body, AUTH);
  return parseOne(user, parseSessionUser);
}

export async function getMyPrivacy(): Promise<PrivacySettings> {
  return (await apiClient.get<{ privacy: PrivacySettings }>('/users/me/privacy', AUTH)).privacy;
}

export async function updateMyPrivacy(patch: Partial<PrivacySettings>): Promise<PrivacySettings> {
  return (await apiClient.patch<{ privacy: PrivacySettings }>('/users/me/privacy', patch, AUTH)).privacy;
}

async function fetchProfile(path: string): Promise<PublicProfile> {
  const isSameSignIn = createSignInCheck();
  const response = await apiClient.get<{ user: unknown }>(path, AUTH);
  const user = parseOne(response.user, parseProfile);
  // What one account may see must not be cached for the next.
  if (isSameSignIn()) rememberProfile(user);
  return user;
}

export async function getPublicProfile(userId: string): Promise<PublicProfile> {
  return fetchProfile(apiPath`/users/${userId}/public-profile`);
}

export async function getPublicProfileByUsername(username: string): Promise<PublicProfile> {
  return fetchProfile(apiPath`/users/by-username/${username}/public-profile`);
}

/** The server emails a code that confirms the deletion. */
export async function requestAccountDeletion(): Promise<void> {
  await apiClient.post('/users/me/delete/request', undefined, AUTH);
}

export async function confirmAccountDeletion(code: string): Promise<void> {
  await apiClient.post('/users/me/delete/confirm', { code }, AUTH);
}

/** Returns which of these numbers (digits only) belong to users of this service. */
export async function matchPhones(phones: string[]): Promise<PhoneMatch[]> {
  const { matches } = await apiClient.post<{ matches: unknown }>(
    '/users/match-phones',
    { phones },
    AUTH_IDEMPOTENT,
  );
  return parseAll(matches, parsePhoneMatch);
}
