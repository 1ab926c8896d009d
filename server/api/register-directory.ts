/** Facts about chats and users for sign-in, keys and the real-time channel. */
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import type { Core } from '../core/core.ts';
import { notifyAccountDeleted } from '../core/presence.ts';
import {
  findAcquaintanceIds,
  findChat,
  isGroup,
  listChatPartnerIds,
  listMemberIds,
  revealedDevices,
} from './chats.ts';
import { deleteChat, deleteSpace, leaveChat, leaveSpace } from './membership.ts';
import { startMessageCleanup } from './messages-expiry.ts';
import { canWrite } from './messages-rights.ts';
import { notify } from './messages-store.ts';
import { leaveFamily } from './parental-store.ts';
import { filterAllowed, isAllowedByPrivacy, readPeople } from './people-summaries.ts';
import { transferSpaceOwnership } from './spaces.ts';

export function registerDirectory(core: Core) {
  const { db } = core;
  Object.assign(core.directory, {
    chat: (id) => {
      const chat = findChat(core, id);
      return chat ? { id, kind: chat.kind, isOpen: chat.isOpen === 1 } : null;
    },
    memberIds: (id) => listMemberIds(core, id),
    canWrite: (id, userId) => canWrite(core, id, userId),
    chatIdsOf: (userId) =>
      db
        .all<{ id: string }>(
          'SELECT conversationId AS id FROM conversation_members WHERE userId = ? AND leftAt IS NULL',
          userId,
        )
        .map(({ id }) => id),
    hidingDeviceIds: (id) =>
      db
        .all<{ deviceId: string }>(
          "SELECT deviceId FROM hidden_spaces JOIN conversations USING (spaceId) WHERE id = ? AND kind <> 'feed'",
          id,
        )
        .map(({ deviceId }) => deviceId)
        .filter((deviceId) => !revealedDevices(core).has(deviceId)),
    isHiddenOn: (deviceId, id) =>
      !revealedDevices(core).has(deviceId) &&
      !!db.one(
        `SELECT 1 FROM hidden_spaces WHERE deviceId = ? AND spaceId IN
           (SELECT ? UNION SELECT spaceId FROM conversations WHERE id = ? AND kind <> 'feed'
             UNION SELECT spaceId FROM space_join_requests WHERE id = ?)`,
        deviceId,
        id,
        id,
        id,
      ),
    presenceAudienceIds: (userId) => {
      const audienceIds = [...listContactOwnerIds(core, userId), ...listChatPartnerIds(core, userId)];
      return filterAllowed(core, 'lastSeen', userId, audienceIds);
    },
    knownPresenceIds: (viewerId, userIds) => {
      const acquaintanceIds = findAcquaintanceIds(core, viewerId);
      const ids = userIds.filter((id) => acquaintanceIds.has(id));
      return readPeople(core, viewerId, ids)
        .filter((person) => !person.hasBlockedViewer && isAllowedByPrivacy(person, viewerId, 'lastSeen'))
        .map(({ id }) => id);
    },
    sendNotice: (userId, payload) => {
      notify(core, userId, LEGACY_SPACE_ID, payload);
    },
    onAccountCreated: (userId) => joinGlobalSpace(core, userId),
    onAccountDeleted: (userId) => deleteAccountData(core, userId),
    isChannelName: (username) =>
      !!db.one(
        `SELECT 1 FROM conversations WHERE lower(channelUsername) = lower(?) AND channelUsername IS NOT NULL`,
        username,
      ),
  } satisfies Partial<Core['directory']>);
  startMessageCleanup(core);
}

function joinGlobalSpace(core: Core, userId: string) {
  const now = core.clock.iso();
  core.db.run('INSERT OR IGNORE INTO spaces (id, createdAt) VALUES (?, ?)', LEGACY_SPACE_ID, now);
  core.db.run(
    "INSERT INTO space_members (spaceId, userId, role, joinedAt) VALUES (?, ?, 'MEMBER', ?)",
    LEGACY_SPACE_ID,
    userId,
    now,
  );
}

/** Returns the users who have this user as a contact. */
const listContactOwnerIds = (core: Core, userId: string) =>
  core.db
    .all<{ ownerId: string }>('SELECT ownerId FROM contacts WHERE userId = ?', userId)
    .map(({ ownerId }) => ownerId);

/** Direct chats stay with the other user. Whatever belonged to the account alone is deleted. */
function deleteAccountData(core: Core, userId: string) {
  const contactOwnerIds = listContactOwnerIds(core, userId);
  notifyAccountDeleted(core, userId, [...new Set([...contactOwnerIds, ...listChatPartnerIds(core, userId)])]);
  for (const id of core.directory.chatIdsOf(userId)) {
    const chat = findChat(core, id);
    if (!chat) continue;
    if (isGroup(chat)) leaveChat(core, chat, userId, { mustLeave: true });
    else if (['saved', 'notices', 'feed'].includes(chat.kind)) deleteChat(core, chat);
  }
  const spaces = core.db.all<{ spaceId: string }>(
    'SELECT spaceId FROM space_members WHERE userId = ?',
    userId,
  );
  for (const { spaceId } of spaces) {
    const hasOtherOwner = transferSpaceOwnership(core, spaceId, userId, { allowAnyMember: true });
    if (hasOtherOwner) leaveSpace(core, spaceId, userId);
    else deleteSpace(core, spaceId);
  }
  leaveFamily(core, userId);
  core.db.run('DELETE FROM scheduled_messages WHERE senderId = ?', userId);
  core.db.run('DELETE FROM contacts WHERE ownerId = ? OR userId = ?', userId, userId);
  core.events.sendToAccounts(contactOwnerIds, 'contacts.changed', {});
  core.db.run('DELETE FROM blocks WHERE userId = ? OR blockedId = ?', userId, userId);
  core.db.run('DELETE FROM space_join_requests WHERE inviteeId = ?', userId);
  for (const table of [
    'secretaries',
    'mini_app_sessions',
    'mini_app_values',
    'join_requests',
    'privacy_settings',
    'hiding_secrets',
    'feed_preferences',
    'sticker_installs',
    'recent_stickers',
  ]) {
    core.db.run(`DELETE FROM ${table} WHERE userId = ?`, userId);
  }
  core.db.run('DELETE FROM phonebook_entries WHERE ownerId = ?', userId);
  core.db.run('UPDATE accounts SET avatar = NULL, avatarFull = NULL, avatarKey = NULL WHERE id = ?', userId);
}
