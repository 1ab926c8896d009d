/** Ways to join a space: invitations for one user, and links for everyone who has them. */

import { randomUUID } from 'node:crypto';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { type Account, findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { text } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { getHidingDeviceId } from './chats.ts';
import { getOrCreateInviteToken, requireInviteLink, resetInviteToken } from './invite-links.ts';
import { canJoinMoreSpaces, canManageSpace, getSpaceRole, joinSpace } from './membership.ts';
import { notify } from './messages-store.ts';
import { assertCanJoin } from './parental-rules.ts';
import { isAllowed } from './people-summaries.ts';
import { assertCanManageSpace, requireSpace } from './spaces.ts';

const INVITATION_LIFETIME_MS = 7 * 86_400_000;

interface JoinRequestRow {
  id: string;
  spaceId: string;
  inviterId: string;
  inviteeId: string;
  status: 'PENDING' | 'ACCEPTED' | 'DECLINED' | 'REVOKED';
  expiresAt: string;
}

export const spaceInvitationRoutes = defineRoutes((api) => {
  api.post('/spaces/:id/members', ({ core, account, params, body }) => {
    assertCanManageSpace(core, params.id, account.id);
    const person = findAccount(core, text(body, 'userId'));
    if (!person) throw fail(404, 'no such person');
    if (getSpaceRole(core, params.id, person.id)) throw fail(409, 'already a member');
    if (person.isBot) {
      joinSpace(core, params.id, person);
      return;
    }
    if (!isAllowed(core, 'spaceInvites', person.id, account.id, params.id)) {
      throw fail(403, 'PRIVACY_SPACE_INVITES_RESTRICTED');
    }
    if (!canJoinMoreSpaces(core, person.id)) throw fail(403, 'SPACE_LIMIT_REACHED_FOR_INVITEE');
    core.db.transaction(() => invite(core, params.id, account, person.id));
  });

  api.get('/space-join-requests/mine', ({ core, account, deviceId }) =>
    core.db
      .all<JoinRequestRow>(
        `SELECT * FROM space_join_requests WHERE inviterId = ?
            AND spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?) ORDER BY createdAt DESC`,
        account.id,
        getHidingDeviceId(core, deviceId),
      )
      .map((request) => describeRequest(core, request)),
  );

  api.get('/space-join-requests/:id', ({ core, account, params }) => {
    const request = requireRequest(core, params.id);
    if (account.id !== request.inviterId && account.id !== request.inviteeId) {
      throw fail(404, 'no such invitation');
    }
    return describeRequest(core, request);
  });

  api.post('/space-join-requests/:id/accept', ({ core, account, params }) => {
    const request = requirePendingRequest(core, params.id, account.id);
    assertCanJoin(core, account.id, request.spaceId);
    core.db.transaction(() => {
      joinSpace(core, request.spaceId, account);
      setStatus(core, request.id, 'ACCEPTED');
    });
  });

  api.post('/space-join-requests/:id/decline', ({ core, account, params }) => {
    setStatus(core, requirePendingRequest(core, params.id, account.id).id, 'DECLINED');
  });

  api.post('/space-join-requests/:id/revoke', ({ core, account, params }) => {
    const request = requireRequest(core, params.id);
    if (request.inviterId !== account.id && !canManageSpace(core, request.spaceId, account.id)) {
      throw fail(404, 'no such invitation');
    }
    if (request.status === 'PENDING') setStatus(core, request.id, 'REVOKED');
  });

  api.get('/spaces/:id/invite-link', ({ core, account, params }) => {
    assertCanManageSpace(core, params.id, account.id);
    return getOrCreateInviteToken(core, params.id);
  });

  api.post('/spaces/:id/invite-link/reset', ({ core, account, params }) => {
    assertCanManageSpace(core, params.id, account.id);
    return resetInviteToken(core, params.id);
  });

  api.get('/space-invite-links/:token', ({ core, account, params }) => {
    const { targetId, revokedAt } = requireInviteLink(core, params.token);
    const space = requireSpace(core, targetId);
    if (revokedAt) return { spaceId: space.id, revokedAt };
    return {
      spaceId: space.id,
      spaceNameCiphertext: space.nameCiphertext,
      spaceIsLegacy: false,
      spaceAvatarRef: space.avatarRef,
      revokedAt,
      alreadyMember: !!getSpaceRole(core, space.id, account.id),
    };
  });

  api.post('/space-invite-links/:token/accept', ({ core, account, params }) => {
    const { targetId, revokedAt } = requireInviteLink(core, params.token);
    if (revokedAt) throw fail(404, 'no such link');
    const space = requireSpace(core, targetId);
    assertCanJoin(core, account.id, space.id);
    core.db.transaction(() => joinSpace(core, space.id, account));
  });
});

/** Invites a user. A pending invitation is extended and keeps its id, so its earlier notice stays valid. */
function invite(core: Core, spaceId: string, inviter: Account, inviteeId: string) {
  const pending = core.db.one<JoinRequestRow>(
    "SELECT * FROM space_join_requests WHERE spaceId = ? AND inviteeId = ? AND status = 'PENDING'",
    spaceId,
    inviteeId,
  );
  const requestId = pending?.id ?? randomUUID();
  core.db.run(
    `INSERT INTO space_join_requests (id, spaceId, inviterId, inviteeId, status, createdAt, expiresAt)
       VALUES (?, ?, ?, ?, 'PENDING', ?, ?)
       ON CONFLICT (id) DO UPDATE SET inviterId = excluded.inviterId, expiresAt = excluded.expiresAt`,
    requestId,
    spaceId,
    inviter.id,
    inviteeId,
    core.clock.iso(),
    core.clock.iso(INVITATION_LIFETIME_MS),
  );
  notify(core, inviteeId, LEGACY_SPACE_ID, {
    type: 'SPACE_JOIN_REQUEST',
    requestId,
    inviterUsername: inviter.username,
  });
}

function requireRequest(core: Core, id: string) {
  const request = core.db.one<JoinRequestRow>('SELECT * FROM space_join_requests WHERE id = ?', id);
  if (!request) throw fail(404, 'no such invitation');
  return request;
}

function requirePendingRequest(core: Core, id: string, inviteeId: string) {
  const request = requireRequest(core, id);
  if (request.inviteeId !== inviteeId) throw fail(404, 'no such invitation');
  if (getStatus(core, request) !== 'PENDING') throw fail(409, 'this invitation is no longer pending');
  return request;
}

function setStatus(core: Core, id: string, status: JoinRequestRow['status']) {
  core.db.run('UPDATE space_join_requests SET status = ? WHERE id = ?', status, id);
}

function getStatus(core: Core, { status, expiresAt }: JoinRequestRow) {
  return status === 'PENDING' && expiresAt <= core.clock.iso() ? 'EXPIRED' : status;
}

function describeRequest(core: Core, request: JoinRequestRow) {
  const space = requireSpace(core, request.spaceId);
  const invitee = findAccount(core, request.inviteeId);
  return {
    id: request.id,
    spaceId: space.id,
    status: getStatus(core, request),
    expiresAt: request.expiresAt,
    spaceIsLegacy: false,
    spaceNameCiphertext: space.nameCiphertext,
    spaceAvatarRef: space.avatarRef,
    inviteeUserId: request.inviteeId,
    inviteeDisplayName: invitee?.displayName ?? null,
    inviteeUsername: invitee?.username ?? null,
  };
}
