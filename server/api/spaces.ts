/** Spaces, their members, roles, announcements and default groups. Responses are not wrapped in an object. */

import { randomUUID } from 'node:crypto';
import type { MemberRole, NotificationSchedule } from '../../src/model/types/chats';
import type { AutoJoinGroup, Space, SpaceBotRight, SpaceMember } from '../../src/model/types/spaces';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { getRequestedBotRights } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import {
  type Fields,
  nameText,
  optionalImage,
  optionalName,
  optionalText,
  text,
  texts,
} from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { listSharedSpaceIds } from './bots-access.ts';
import { type Chat, findAcquaintanceIds, getHidingDeviceId } from './chats.ts';
import { findFullAvatar, saveFullAvatar } from './groups.ts';
import {
  canJoinMoreSpaces,
  canManageSpace,
  deleteSpace,
  getSpaceRole,
  joinSpace,
  leaveSpace,
} from './membership.ts';
import { notify } from './messages-store.ts';
import { summarizePeople } from './people-summaries.ts';
import { readMute, readQuietHours } from './preferences.ts';

const MAX_ENCRYPTED_LENGTH = 50_000;
const MAX_ANNOUNCEMENT_LENGTH = 10_000;
const MAX_TAG_LENGTH = 16;
const BOT_RIGHTS = ['manage_members', 'manage_groups', 'message_members'];

interface SpaceRow {
  id: string;
  nameCiphertext: string | null;
  nameCryptoFormat: string | null;
  descriptionCiphertext: string | null;
  avatarRef: string | null;
  createdAt: string;
}

interface SpaceMemberRow extends NotificationSchedule {
  spaceId: string;
  userId: string;
  role: MemberRole;
  tag: string | null;
  displayName: string | null;
  botRights: string | null;
  muted: 0 | 1;
  mutedUntil: string | null;
}

export const spaceRoutes = defineRoutes((api) => {
  api.get('/spaces', ({ core, account, deviceId }) => {
    return listVisibleSpaceIds(core, account.id, deviceId).map((id) => describeSpace(core, id, account.id));
  });

  api.post('/spaces', ({ core, account }) => {
    if (!canJoinMoreSpaces(core, account.id)) throw fail(403, 'SPACE_LIMIT_REACHED');
    const id = randomUUID();
    core.db.transaction(() => {
      core.db.run('INSERT INTO spaces (id, createdAt) VALUES (?, ?)', id, core.clock.iso());
      joinSpace(core, id, account, { role: 'OWNER' });
    });
    return describeSpace(core, id, account.id);
  });

  api.patch('/spaces/reorder', ({ core, account, deviceId, body }) => {
    const visibleIds = listVisibleSpaceIds(core, account.id, deviceId).filter((id) => id !== LEGACY_SPACE_ID);
    const requestedIds = texts(body, 'spaceIds', 100).filter((id) => visibleIds.includes(id));
    const newOrder = [...new Set([...requestedIds, ...visibleIds])];
    const all = core.db.all<{ spaceId: string }>(
      'SELECT spaceId FROM space_members WHERE userId = ? AND spaceId <> ? ORDER BY position',
      account.id,
      LEGACY_SPACE_ID,
    );
    core.db.transaction(() => {
      // Spaces hidden on this device keep their position; the visible ones fill the others in the new order.
      for (const [index, { spaceId }] of all.entries()) {
        core.db.run(
          'UPDATE space_members SET position = ? WHERE userId = ? AND spaceId = ?',
          index + 1,
          account.id,
          visibleIds.includes(spaceId) ? newOrder.shift() : spaceId,
        );
      }
    });
    // Makes clients reload their spaces, in the new order.
    core.events.sendToAccount(account.id, 'space.added', {});
  });

  api.get('/spaces/:id', ({ core, account, params }) => {
    requireSpaceAccess(core, params.id, account.id);
    return describeSpace(core, params.id, account.id);
  });

  api.large.patch('/spaces/:id', ({ core, account, params, body }) => {
    assertCanManageSpace(core, params.id, account.id);
    core.db.transaction(() => changeSpace(core, params.id, body));
    return describeSpace(core, params.id, account.id);
  });

  api.delete('/spaces/:id', ({ core, account, params }) => {
    assertCanManageSpace(core, params.id, account.id);
    if (getSpaceRole(core, params.id, account.id) !== 'OWNER') throw fail(403, 'only for the owner');
    core.db.transaction(() => deleteSpace(core, params.id));
  });

  api.get('/spaces/:id/avatar-full', ({ core, account, params }) => {
    requireSpaceAccess(core, params.id, account.id);
    return { avatar: findFullAvatar(core, params.id) ?? requireSpace(core, params.id).avatarRef };
  });

  api.patch('/spaces/:id/prefs', ({ core, account, params, body }) => {
    requireSpaceAccess(core, params.id, account.id);
    const changes = { ...readMute(body), ...readQuietHours(body) };
    const names = Object.keys(changes);
    if (names.length === 0) return;
    core.db.run(
      `UPDATE space_members SET ${names.map((name) => `${name} = ?`).join(', ')} WHERE spaceId = ? AND userId = ?`,
      ...names.map((name) => changes[name]),
      params.id,
      account.id,
    );
    core.events.sendToAccount(account.id, 'space.changed', { spaceId: params.id });
  });

  api.post('/spaces/:id/announce', ({ core, account, params, body }) => {
    assertCanManageSpace(core, params.id, account.id);
    const payload = {
      type: 'SPACE_ANNOUNCEMENT',
      message: text(body, 'text', { max: MAX_ANNOUNCEMENT_LENGTH }),
      actorUserId: account.id,
      authorDisplayName: findSpaceMember(core, params.id, account.id)?.displayName ?? account.displayName,
    };
    core.db.transaction(() => {
      for (const userId of listSpaceMemberIds(core, params.id)) {
        const author = summarizePeople(core, userId, [account.id]).get(account.id)!;
        notify(core, userId, params.id, { ...payload, authorAvatarUrl: author.avatarUrl });
      }
    });
  });

  api.get('/spaces/:id/groups', ({ core, account, params }) => {
    assertCanManageSpace(core, params.id, account.id);
    return describeSpaceGroups(core, params.id, account.id);
  });

  api.patch('/spaces/:id/auto-join-groups', ({ core, account, params, body }) => {
    assertCanManageSpace(core, params.id, account.id);
    const groups = describeSpaceGroups(core, params.id, account.id);
    const chosenIds = new Set(texts(body, 'groupIds', 1000));
    const allowedIds = groups
      .filter((group) => group.eligibleForAutoJoin || group.autoJoinOnSpaceMembership)
      .map(({ id }) => id);
    if (!chosenIds.isSubsetOf(new Set(allowedIds))) throw fail(403, 'this group cannot be a default group');
    core.db.transaction(() => {
      for (const { id } of groups) {
        core.db.run('UPDATE conversations SET isAutoJoined = ? WHERE id = ?', chosenIds.has(id), id);
      }
    });
  });

  api.get('/spaces/:id/members', ({ core, account, deviceId, params }) => {
    requireSpaceAccess(core, params.id, account.id);
    // A full member list of the global space would expose the whole user directory.
    const ids =
      params.id === LEGACY_SPACE_ID
        ? [account.id, ...findAcquaintanceIds(core, account.id, deviceId)]
        : listSpaceMemberIds(core, params.id);
    return describeSpaceMembers(core, params.id, account.id, ids);
  });

  api.delete('/spaces/:id/members/:userId', ({ core, account, params }) => {
    requireSpaceAccess(core, params.id, account.id);
    if (params.id === LEGACY_SPACE_ID) throw fail(400, 'the global space cannot be left');
    if (params.userId === account.id) {
      core.db.transaction(() => {
        if (!transferSpaceOwnership(core, params.id, account.id)) {
          throw fail(400, 'the owner must appoint an administrator before leaving');
        }
        leaveSpace(core, params.id, account.id);
      });
      return;
    }
    assertCanManageSpace(core, params.id, account.id);
    if (requireSpaceMember(core, params.id, params.userId).role === 'OWNER')
      throw fail(403, 'the owner cannot be removed');
    core.db.transaction(() => leaveSpace(core, params.id, params.userId));
  });

  api.patch('/spaces/:id/members/:userId/role', ({ core, account, params, body }) => {
    assertCanManageSpace(core, params.id, account.id);
    if (params.userId === account.id) throw fail(400, 'you cannot change your own role');
    const member = requireSpaceMember(core, params.id, params.userId);
    if (member.role === 'OWNER') throw fail(403, 'the role of the owner cannot be changed');
    const rights = body.botRights === undefined ? undefined : texts(body, 'botRights', 10);
    if (rights && !rights.every((right) => BOT_RIGHTS.includes(right))) throw fail(400, 'unknown right');
    core.db.run(
      'UPDATE space_members SET role = ?, botRights = coalesce(?, botRights) WHERE spaceId = ? AND userId = ?',
      text(body, 'role', { pattern: /^(ADMIN|MEMBER)$/ }),
      rights && JSON.stringify(rights),
      params.id,
      member.userId,
    );
    // Makes clients reload their spaces, with the roles.
    core.events.sendToAccount(member.userId, 'space.added', {});
    return describeSpaceMember(core, params.id, account.id, member.userId);
  });

  api.patch('/spaces/:id/members/:userId/tag', ({ core, account, params, body }) => {
    assertCanManageSpace(core, params.id, account.id);
    const member = requireSpaceMember(core, params.id, params.userId);
    core.db.run(
      'UPDATE space_members SET tag = ? WHERE spaceId = ? AND userId = ?',
      optionalName(body, 'tag', MAX_TAG_LENGTH),
      params.id,
      member.userId,
    );
    return describeSpaceMember(core, params.id, account.id, member.userId);
  });

  api.patch('/spaces/:id/members/me/display-name', ({ core, account, params, body }) => {
    requireSpaceAccess(core, params.id, account.id);
    core.db.run(
      'UPDATE space_members SET displayName = ? WHERE spaceId = ? AND userId = ?',
      nameText(body, 'displayName'),
      params.id,
      account.id,
    );
    core.events.sendToAccount(account.id, 'space.changed', { spaceId: params.id });
    return describeSpaceMember(core, params.id, account.id, account.id);
  });

  api.get('/spaces/bots/:botUserId/spaces', ({ core, account, deviceId, params }) => {
    const ids = listSharedSpaceIds(core, account.id, params.botUserId, deviceId);
    return {
      spaceIds: ids.filter((id) => id !== LEGACY_SPACE_ID),
      global: ids.includes(LEGACY_SPACE_ID),
    };
  });
});

/** Throws 404 for anyone who is not a member. */
function requireSpaceAccess(core: Core, spaceId: string, userId: string) {
  if (!getSpaceRole(core, spaceId, userId)) throw fail(404, 'no such space');
}

export function assertCanManageSpace(core: Core, spaceId: string, userId: string) {
  requireSpaceAccess(core, spaceId, userId);
  if (!canManageSpace(core, spaceId, userId)) throw fail(403, 'only for the owner and administrators');
}

/** Returns the global space, then the others in the user's order, without those hidden on the device. */
export function listVisibleSpaceIds(core: Core, userId: string, deviceId: string | null) {
  return core.db
    .all<{ spaceId: string }>(
      `SELECT spaceId FROM space_members
        WHERE userId = ? AND spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?)
        ORDER BY spaceId <> ?, position`,
      userId,
      getHidingDeviceId(core, deviceId),
      LEGACY_SPACE_ID,
    )
    .map(({ spaceId }) => spaceId);
}

export function requireSpace(core: Core, spaceId: string) {
  const space = core.db.one<SpaceRow>('SELECT * FROM spaces WHERE id = ?', spaceId);
  if (!space) throw fail(404, 'no such space');
  return space;
}

/**
 * If the user owns the space, makes the longest-standing administrator an owner. With `allowAnyMember`, any
 * other member will do. Returns false if there is no one to take over.
 */
export function transferSpaceOwnership(
  core: Core,
  spaceId: string,
  userId: string,
  { allowAnyMember = false } = {},
) {
  if (spaceId === LEGACY_SPACE_ID || getSpaceRole(core, spaceId, userId) !== 'OWNER') return true;
  const { changes } = core.db.run(
    `UPDATE space_members SET role = 'OWNER' WHERE spaceId = ? AND userId =
       (SELECT userId FROM space_members JOIN accounts ON accounts.id = userId
         WHERE spaceId = ? AND userId <> ? AND isBot = 0 AND (role = 'ADMIN' OR ?)
         ORDER BY role = 'ADMIN' DESC, joinedAt LIMIT 1)`,
    spaceId,
    spaceId,
    userId,
    allowAnyMember,
  );
  return changes > 0;
}

function findSpaceMember(core: Core, spaceId: string, userId: string) {
  return core.db.one<SpaceMemberRow>(
    'SELECT * FROM space_members WHERE spaceId = ? AND userId = ?',
    spaceId,
    userId,
  );
}

function requireSpaceMember(core: Core, spaceId: string, userId: string) {
  const member = findSpaceMember(core, spaceId, userId);
  if (!member) throw fail(404, 'no such member');
  return member;
}

function listSpaceMemberIds(core: Core, spaceId: string) {
  return core.db
    .all<{ userId: string }>('SELECT userId FROM space_members WHERE spaceId = ? ORDER BY joinedAt', spaceId)
    .map(({ userId }) => userId);
}

function describeSpace(core: Core, spaceId: string, userId: string): Space {
  const { id, ...space } = requireSpace(core, spaceId);
  const membership = findSpaceMember(core, spaceId, userId)!;
  const counts = core.db.one<{ memberCount: number; groupCount: number }>(
    `SELECT (SELECT count(*) FROM space_members WHERE spaceId = ?) AS memberCount,
            (SELECT count(*) FROM conversations
              WHERE spaceId = ? AND kind IN ('group', 'channel') AND deletedAt IS NULL) AS groupCount`,
    id,
    id,
  )!;
  const isMuted =
    membership.muted === 1 && (membership.mutedUntil === null || membership.mutedUntil > core.clock.iso());
  return {
    id,
    ...space,
    nameCryptoFormat: space.nameCryptoFormat ?? 'STUB_V1',
    ...counts,
    isLegacy: id === LEGACY_SPACE_ID,
    myRole: membership.role,
    displayName: membership.displayName,
    muted: isMuted,
    mutedUntil: isMuted ? membership.mutedUntil : null,
    dndDays: membership.dndDays,
    dndFromMinutes: membership.dndFromMinutes,
    dndToMinutes: membership.dndToMinutes,
    dndTimezone: membership.dndTimezone,
  };
}

function changeSpace(core: Core, spaceId: string, body: Fields) {
  const changes: Record<string, string | null> = {};
  for (const name of ['nameCiphertext', 'descriptionCiphertext']) {
    if (body[name] !== undefined)
      changes[name] = optionalText(body, name, { max: MAX_ENCRYPTED_LENGTH }) ?? null;
  }
  if (body.nameCryptoFormat !== undefined) {
    changes.nameCryptoFormat = text(body, 'nameCryptoFormat', { pattern: /^STUB_V1$/ });
  }
  if (body.avatarRef !== undefined) {
    changes.avatarRef = optionalImage(body, 'avatarRef', 'small') || null;
    saveFullAvatar(core, spaceId, optionalImage(body, 'avatarFull', 'full') ?? null);
  }
  const names = Object.keys(changes);
  if (names.length === 0) return;
  core.db.run(
    `UPDATE spaces SET ${names.map((name) => `${name} = ?`).join(', ')} WHERE id = ?`,
    ...names.map((name) => changes[name]),
    spaceId,
  );
  core.events.sendToAccounts(listSpaceMemberIds(core, spaceId), 'space.changed', { spaceId });
}

/** Any open group or channel can become a default group, a closed one only if the user manages it. */
function describeSpaceGroups(core: Core, spaceId: string, userId: string): AutoJoinGroup[] {
  const chats = core.db.all<Chat & { isManaged: 0 | 1 }>(
    `SELECT c.*, coalesce(m.role <> 'MEMBER' AND m.leftAt IS NULL, 0) AS isManaged FROM conversations c
       LEFT JOIN conversation_members m ON m.conversationId = c.id AND m.userId = ?
      WHERE c.spaceId = ? AND c.kind IN ('group', 'channel') AND c.deletedAt IS NULL ORDER BY c.createdAt`,
    userId,
    spaceId,
  );
  return chats.map((chat) => ({
    id: chat.id,
    titleCiphertext: chat.titleCiphertext,
    avatarRef: chat.avatarRef,
    isOpen: chat.isOpen === 1,
    eligibleForAutoJoin: chat.isOpen === 1 || chat.isManaged === 1,
    autoJoinOnSpaceMembership: chat.isAutoJoined === 1,
  }));
}

function describeSpaceMember(core: Core, spaceId: string, viewerId: string, userId: string) {
  return describeSpaceMembers(core, spaceId, viewerId, [userId])[0]!;
}

function describeSpaceMembers(core: Core, spaceId: string, viewerId: string, ids: string[]): SpaceMember[] {
  const people = summarizePeople(core, viewerId, ids);
  return ids.flatMap((userId) => {
    const member = findSpaceMember(core, spaceId, userId);
    const user = people.get(userId);
    if (!user) return [];
    return [
      {
        userId,
        role: member?.role ?? 'MEMBER',
        tag: member?.tag ?? null,
        user: { ...user, displayName: member?.displayName ?? user.displayName },
        ...(member?.botRights ? { botRights: JSON.parse(member.botRights) } : {}),
        ...(user.isBot
          ? { botRequestedRights: getRequestedBotRights(core, userId)?.space as SpaceBotRight[] }
          : {}),
      },
    ];
  });
}
