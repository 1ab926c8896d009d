/**
 * Who sees feed posts: the author's contacts and the members of the spaces they chose, unless one of the two
 * has blocked the other or parental control keeps them apart.
 */
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import type { Core } from '../core/core.ts';
import { canReach } from './parental-rules.ts';
import { hasBlocked } from './people-summaries.ts';

/** The fields of a message that determine its audience. */
export interface Post {
  conversationId: string;
  sequence: number;
  senderId: string | null;
  feedToContacts: 0 | 1 | null;
  /** JSON array; null if the message is not a post. */
  feedSpaceIds: string | null;
}

/** With `deviceId`, ignores spaces that are hidden on that device. */
export function canSeePost(core: Core, post: Post, userId: string, deviceId?: string | null) {
  return findAudienceSpaceIds(core, post, userId).some(
    (id) => !deviceId || !core.directory.isHiddenOn(deviceId, id),
  );
}

/** Returns the spaces through which the user sees the post. Contacts see it through the global one. */
function findAudienceSpaceIds(core: Core, { senderId, feedToContacts, feedSpaceIds }: Post, userId: string) {
  if (!senderId || !feedSpaceIds) return [];
  if (senderId === userId) {
    const chosenSpaceIds: string[] = JSON.parse(feedSpaceIds);
    const isInGlobalSpace = feedToContacts || chosenSpaceIds.length === 0;
    return isInGlobalSpace ? [LEGACY_SPACE_ID, ...chosenSpaceIds] : chosenSpaceIds;
  }
  const sharedSpaces = core.db.all<{ spaceId: string }>(
    `SELECT spaceId FROM space_members WHERE userId = ? AND spaceId IN (SELECT value FROM json_each(?))
       UNION ALL SELECT ? FROM contacts WHERE ? AND ownerId = ? AND userId = ?`,
    userId,
    feedSpaceIds,
    LEGACY_SPACE_ID,
    feedToContacts,
    senderId,
    userId,
  );
  if (sharedSpaces.length === 0 || hasBlocked(core, userId, senderId) || hasBlocked(core, senderId, userId)) {
    return [];
  }
  return sharedSpaces
    .map(({ spaceId }) => spaceId)
    .filter((spaceId) => canReach(core, 'messages', senderId, userId, spaceId));
}

/** Returns the connected devices that show the post, including its author's. */
export function listDevicesShowing(core: Core, post: Post) {
  return [...core.events.connections]
    .filter(({ userId, deviceId }) => deviceId && canSeePost(core, post, userId, deviceId))
    .map(({ deviceId }) => deviceId!);
}
