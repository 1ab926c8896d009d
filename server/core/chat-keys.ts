/**
 * What messaging modules must do to keep the end-to-end keys of chats correct. The server stores encrypted
 * keys and knows their versions, never a key.
 *
 *   assertValidMessageKey(core, chatId, { cryptoFormat, keyVersion })      // before storing a message; throws 409
 *   assertCanReceiveChatKey(core, chatId, account)                         // before adding a member; throws 403
 *   grantChatKeys(core, chatId, userId, { seesHistory, firstKeyVersion })  // after adding a member
 *   rotateChatKey(core, chatId)                                            // after a member left or was removed
 *   rotateAllChatKeys(core, userId)                                        // after a device was lost
 *   findActiveKey(core, chatId)?.keyVersion ?? null                        // `e2eKeyVersion` of the chat
 */
import type { Account } from './accounts.ts';
import type { Core } from './core.ts';
import { fail } from './errors.ts';
import { perServer } from './memory.ts';

export const MESSAGE_SLOT = '';
export const META_SLOT = 'meta';

export function findActiveKey(core: Core, conversationId: string, slot = MESSAGE_SLOT) {
  return core.db.one<{ keyVersion: number; keyId: string }>(
    'SELECT keyVersion, keyId FROM chat_keys WHERE conversationId = ? AND slot = ? ORDER BY keyVersion DESC LIMIT 1',
    conversationId,
    slot,
  );
}

export function isRotationNeeded(core: Core, conversationId: string) {
  return !!core.db.one('SELECT 1 FROM chat_key_rotations WHERE conversationId = ?', conversationId);
}

export function assertValidMessageKey(
  core: Core,
  conversationId: string,
  message: { cryptoFormat: string; keyVersion?: number | null },
) {
  const activeKey = findActiveKey(core, conversationId);
  if (message.cryptoFormat !== 'KEY_V2') {
    if (activeKey) throw fail(409, 'E2E_REQUIRED');
    return;
  }
  if (!activeKey) throw fail(409, 'E2E_NOT_ACTIVE');
  if (message.keyVersion !== activeKey.keyVersion || isRotationNeeded(core, conversationId)) {
    throw fail(409, 'E2E_REQUIRED');
  }
}

interface KeyDevice {
  id: string;
  userId: string;
  identityPublicKey: string;
  signingPublicKey: string;
  createdAt: string;
}

/** Returns the devices that can hold chat keys. */
export function listKeyDevices(core: Core, userIds: string[]) {
  return core.db.all<KeyDevice>(
    `SELECT id, userId, identityPublicKey, signingPublicKey, createdAt FROM devices
      WHERE userId IN (SELECT value FROM json_each(?)) AND capabilities LIKE '%"e2e_v2"%' ORDER BY createdAt, id`,
    JSON.stringify(userIds),
  );
}

export function assertCanReceiveChatKey(
  core: Core,
  conversationId: string,
  account: Pick<Account, 'id' | 'isBot'>,
) {
  if (!findActiveKey(core, conversationId)) return;
  if (account.isBot) throw fail(403, 'E2E_BOT_NOT_SUPPORTED');
  if (listKeyDevices(core, [account.id]).length === 0) throw fail(403, 'E2E_MEMBER_NOT_READY');
}

/**
 * Lets a new member have the keys of the chat: all of them, or without the history only those from
 * `firstKeyVersion` on. That is the oldest one that scheduled messages still need, or null for the active
 * one.
 */
export function grantChatKeys(
  core: Core,
  conversationId: string,
  userId: string,
  { seesHistory, firstKeyVersion }: { seesHistory: boolean; firstKeyVersion: number | null },
) {
  const activeKey = findActiveKey(core, conversationId);
  if (!activeKey) return;
  core.db.run('DELETE FROM chat_key_starts WHERE conversationId = ? AND userId = ?', conversationId, userId);
  if (!seesHistory) {
    core.db.run(
      'INSERT INTO chat_key_starts (conversationId, userId, keyVersion) VALUES (?, ?, ?)',
      conversationId,
      userId,
      firstKeyVersion ?? activeKey.keyVersion,
    );
  }
  requestKey(core, conversationId);
}

/** The next message needs a key that the former member does not have. */
export function rotateChatKey(core: Core, conversationId: string) {
  rotateKeys(core, [conversationId]);
}

/** A lost device may know the keys of all its owner's chats: a backup provides them without an envelope. */
export function rotateAllChatKeys(core: Core, userId: string) {
  rotateKeys(core, core.directory.chatIdsOf(userId));
}

function rotateKeys(core: Core, conversationIds: string[]) {
  core.db.run(
    `INSERT OR IGNORE INTO chat_key_rotations (conversationId)
       SELECT DISTINCT conversationId FROM chat_keys
        WHERE slot = ? AND conversationId IN (SELECT value FROM json_each(?))`,
    MESSAGE_SLOT,
    JSON.stringify(conversationIds),
  );
}

/** Asks devices that received the active key to share it; if none is connected, all devices of the chat. */
export function requestKey(core: Core, conversationId: string, requestingDeviceId?: string) {
  const activeKey = findActiveKey(core, conversationId);
  if (!activeKey) return;
  const envelopes = core.db.all<{ deviceId: string }>(
    'SELECT deviceId FROM chat_key_envelopes WHERE conversationId = ? AND slot = ? AND keyVersion = ? AND keyId = ?',
    conversationId,
    MESSAGE_SLOT,
    activeKey.keyVersion,
    activeKey.keyId,
  );
  const holderIds = new Set(envelopes.map(({ deviceId }) => deviceId));
  const otherIds = listKeyDevices(core, core.directory.memberIds(conversationId))
    .map(({ id }) => id)
    .filter((id) => id !== requestingDeviceId);
  const otherHolderIds = otherIds.filter((id) => holderIds.has(id));
  // A device without an envelope may have the key from its owner's backup.
  const recipientIds = otherHolderIds.some((id) => core.events.isDeviceConnected(id))
    ? otherHolderIds
    : otherIds;
  core.events.sendKeyNeeded(recipientIds, conversationId, requestingDeviceId);
}

/** When devices last connected. Each receives a request once: maybe no one has the key any more. */
const connectedAt = perServer(() => new Map<string, string>());

/** Sends a device that has connected the unanswered key requests since it last connected. */
export function repeatKeyRequests(core: Core, userId: string, deviceId: string) {
  const requests = core.db.all<{ conversationId: string }>(
    `SELECT DISTINCT conversationId FROM chat_key_requests
      WHERE deviceId <> ? AND requestedAt > ? AND conversationId IN (SELECT value FROM json_each(?))`,
    deviceId,
    connectedAt(core).get(deviceId) ?? '',
    JSON.stringify(core.directory.chatIdsOf(userId)),
  );
  connectedAt(core).set(deviceId, core.clock.iso());
  for (const { conversationId } of requests) {
    core.events.sendToDevice(deviceId, 'conversation.e2e_key_needed', { conversationId });
  }
}
