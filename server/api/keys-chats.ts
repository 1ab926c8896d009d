/**
 * Chat keys: which version is active, which device lacks which version, and the envelopes that carry them. A
 * new version is first distributed and then activated; the first device to activate one wins. The server
 * cannot check envelopes: a device that fails to decrypt one reports it and gets the key from another user.
 */
import type { Account } from '../core/accounts.ts';
import {
  findActiveKey,
  isRotationNeeded,
  listKeyDevices,
  MESSAGE_SLOT,
  META_SLOT,
  requestKey,
} from '../core/chat-keys.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, integer, KEY_ID_PATTERN, optionalText, text } from '../core/input.ts';
import { limitPerHour } from '../core/rate-limit.ts';
import { defineRoutes } from '../core/routes.ts';
import { assertOwnerOrAdmin, requireChatAccess } from './chat-access.ts';
import { isGroup } from './chats.ts';
import { type Device, requireOwnDevice } from './devices.ts';
import { canEncryptTo, readEnvelopes } from './keys-envelopes.ts';

const ELIGIBLE_KINDS = new Set(['direct', 'group', 'saved']);
/** Devices registered while a key is being created need not have it yet; they receive it afterwards. */
const NEW_DEVICE_GRACE_MS = 60_000;
/** Per user and chat, besides required rotations: every member fetches each key, new devices fetch all. */
const MAX_KEYS_PER_HOUR = 50;
const KEY_IDS_PATTERN = /^[0-9a-f]{32}(,[0-9a-f]{32}){0,49}$/;

export const chatKeyRoutes = defineRoutes((api) => {
  api.get('/conversations/:id/e2e', ({ core, account, params: { id } }) => {
    const chat = core.directory.chat(id);
    // Users may write in a comment thread before they count as its members.
    if (!chat || !core.directory.canWrite(id, account.id)) assertMember(core, id, account);
    const active = findActiveKey(core, id);
    return {
      keyVersion: active?.keyVersion ?? null,
      keyId: active?.keyId ?? null,
      eligible: active !== undefined || isEligible(core, id),
      rotationNeeded: isRotationNeeded(core, id),
      devices: describeDevices(core, id, MESSAGE_SLOT, active?.keyVersion ?? 0),
    };
  });

  api.get('/conversations/:id/key-envelopes/mine', ({ core, account, params: { id }, query }) => {
    assertMember(core, id, account);
    const device = requireOwnDevice(core, account.id, text(query, 'deviceId'));
    const envelopes = core.db.all<object>(
      `SELECT keyVersion, keyId, slot, encryptedKey, senderSigningPublicKey FROM chat_key_envelopes
         JOIN chat_keys USING (conversationId, slot, keyVersion, keyId)
        WHERE conversationId = ? AND deviceId = ? ORDER BY slot, keyVersion`,
      id,
      device.id,
    );
    return { envelopes };
  });

  api.large.post('/conversations/:id/key-envelopes', ({ core, account, params: { id }, body }) => {
    postEnvelopes(core, id, MESSAGE_SLOT, account, body);
  });

  api.post('/conversations/:id/e2e/activate', ({ core, account, params: { id }, body, deviceId }) => {
    activateKey(core, id, MESSAGE_SLOT, account, body, deviceId);
  });

  api.post('/conversations/:id/e2e/request-key', ({ core, account, params: { id }, body, query }) => {
    assertMember(core, id, account);
    const device = requireOwnDevice(core, account.id, text(body, 'deviceId'));
    const undecryptableKeyIds = optionalText(query, 'unopened', { pattern: KEY_IDS_PATTERN });
    if (undecryptableKeyIds) rejectEnvelopes(core, id, device, undecryptableKeyIds.split(','));
    core.db.run(
      'INSERT OR REPLACE INTO chat_key_requests (conversationId, deviceId, requestedAt) VALUES (?, ?, ?)',
      id,
      device.id,
      core.clock.iso(),
    );
    requestKey(core, id, device.id);
  });

  api.get('/conversations/:id/e2e/slot/meta', ({ core, account, params: { id } }) => {
    assertMember(core, id, account);
    const active = findActiveKey(core, id, META_SLOT);
    return {
      keyVersion: active?.keyVersion ?? null,
      devices: describeDevices(core, id, META_SLOT, active?.keyVersion ?? 0),
    };
  });

  api.large.post('/conversations/:id/e2e/slot/meta/envelopes', ({ core, account, params: { id }, body }) => {
    postEnvelopes(core, id, META_SLOT, account, body);
  });

  api.post(
    '/conversations/:id/e2e/slot/meta/activate',
    ({ core, account, params: { id }, body, deviceId }) => {
      activateKey(core, id, META_SLOT, account, body, deviceId);
    },
  );

  // The bots here have no devices, so they cannot receive a key.
  api.get('/conversations/:id/e2e/guest-bots', ({ core, account, params: { id } }) => {
    assertMember(core, id, account);
    return { bots: [] };
  });
  api.post('/conversations/:id/e2e/bot-wraps', ({ core, account, params: { id } }) => {
    assertMember(core, id, account);
    throw fail(403, 'not an assistant of this account');
  });
});

/** The message must not be "Cannot GET …": clients take that for a server without encryption. */
function assertMember(core: Core, conversationId: string, account: Account) {
  if (!core.directory.memberIds(conversationId).includes(account.id)) throw fail(404, 'no such chat');
}

/** Open chats get no key, because later members and readers who are not members must be able to read them. */
function isEligible(core: Core, conversationId: string) {
  const chat = core.directory.chat(conversationId);
  if (!chat || chat.isOpen || !ELIGIBLE_KINDS.has(chat.kind)) return false;
  const memberIds = core.directory.memberIds(conversationId);
  const ready = new Set(listKeyDevices(core, memberIds).map(({ userId }) => userId));
  return memberIds.length > 0 && memberIds.every((userId) => ready.has(userId));
}

function describeDevices(core: Core, conversationId: string, slot: string, activeVersion: number) {
  const devices = listKeyDevices(core, core.directory.memberIds(conversationId));
  const deviceIds = new Set(devices.map(({ id }) => id));
  const envelopes = core.db.all<{ deviceId: string; keyVersion: number; sender: string }>(
    `SELECT deviceId, keyVersion, json_extract(encryptedKey, '$.sd') AS sender FROM chat_key_envelopes
       JOIN chat_keys USING (conversationId, slot, keyVersion, keyId) WHERE conversationId = ? AND slot = ?`,
    conversationId,
    slot,
  );
  // Envelopes from removed devices count as missing, so that other devices can replace an invalid one.
  const validEnvelopes = envelopes.filter(({ sender }) => deviceIds.has(sender));
  const heldVersions = new Set(validEnvelopes.map(({ deviceId, keyVersion }) => `${deviceId}:${keyVersion}`));
  const firstVersions = slot === MESSAGE_SLOT ? getFirstVersions(core, conversationId) : new Map();
  return devices.map(({ id, userId, identityPublicKey, signingPublicKey }) => {
    const missingVersions: number[] = [];
    for (let version = firstVersions.get(userId) ?? 1; version <= activeVersion; version += 1) {
      if (!heldVersions.has(`${id}:${version}`)) missingVersions.push(version);
    }
    return { deviceId: id, identityPublicKey, signingPublicKey, missingVersions };
  });
}

/** Returns the first key version for users who joined without access to earlier messages. */
function getFirstVersions(core: Core, conversationId: string) {
  const rows = core.db.all<{ userId: string; keyVersion: number }>(
    'SELECT userId, keyVersion FROM chat_key_starts WHERE conversationId = ?',
    conversationId,
  );
  return new Map(rows.map(({ userId, keyVersion }) => [userId, keyVersion]));
}

function postEnvelopes(core: Core, conversationId: string, slot: string, account: Account, body: Fields) {
  assertMember(core, conversationId, account);
  const keyVersion = integer(body, 'keyVersion', { min: 1 });
  const keyId = text(body, 'keyId', { pattern: KEY_ID_PATTERN });
  const envelopes = readEnvelopes(core, body, account.id);
  const devices = listKeyDevices(core, core.directory.memberIds(conversationId));
  const memberDeviceIds = new Set(devices.map(({ id }) => id));
  if (!envelopes.every(({ deviceId }) => memberDeviceIds.has(deviceId)))
    throw fail(403, 'not a device of a member');

  const activeVersion = findActiveKey(core, conversationId, slot)?.keyVersion ?? 0;
  if (keyVersion > activeVersion + 1) throw fail(400, 'this key version leaves a gap');
  const isExistingKey = keyVersion <= activeVersion;
  if (!isExistingKey) assertCanCreateKey(core, conversationId, slot, account);
  if (isExistingKey && findKeyId(core, conversationId, slot, keyVersion) !== keyId) {
    throw fail(409, 'this key version already has a different key');
  }
  const others = devices.filter(({ userId }) => userId !== account.id);
  const otherDeviceIds = JSON.stringify(others.map(({ id }) => id));
  const receiverIds: string[] = [];
  core.db.transaction(() => {
    for (const { deviceId, encryptedKey, senderSigningPublicKey } of envelopes) {
      // Another user's envelope is kept; otherwise a member could lock someone out.
      const { changes } = core.db.run(
        `INSERT INTO chat_key_envelopes
           (conversationId, slot, keyVersion, deviceId, keyId, encryptedKey, senderSigningPublicKey)
         SELECT ?, ?, ?, ?, ?, ?, ?
          WHERE NOT EXISTS (SELECT 1 FROM chat_key_refusals WHERE deviceId = ? AND keyId = ? AND senderId = ?)
             ON CONFLICT DO UPDATE SET encryptedKey = excluded.encryptedKey,
                                       senderSigningPublicKey = excluded.senderSigningPublicKey
          WHERE json_extract(chat_key_envelopes.encryptedKey, '$.sd') NOT IN (SELECT value FROM json_each(?))`,
        conversationId,
        slot,
        keyVersion,
        deviceId,
        keyId,
        encryptedKey,
        senderSigningPublicKey,
        deviceId,
        keyId,
        account.id,
        otherDeviceIds,
      );
      if (changes > 0) receiverIds.push(deviceId);
    }
    if (isExistingKey) deleteAnsweredRequests(core, conversationId, receiverIds);
  });
  if (isExistingKey) core.events.sendToDevices(receiverIds, 'conversation.e2e_updated', { conversationId });
}

/** A request stays open until its device has the active key: those who sent another one may not have it. */
function deleteAnsweredRequests(core: Core, conversationId: string, receiverIds: string[]) {
  const activeKey = findActiveKey(core, conversationId);
  core.db.run(
    `DELETE FROM chat_key_requests
      WHERE conversationId = ? AND deviceId IN (SELECT value FROM json_each(?))
        AND deviceId IN (SELECT deviceId FROM chat_key_envelopes
                          WHERE conversationId = ? AND slot = ? AND keyVersion = ? AND keyId = ?)`,
    conversationId,
    JSON.stringify(receiverIds),
    conversationId,
    MESSAGE_SLOT,
    activeKey?.keyVersion,
    activeKey?.keyId,
  );
}

/** Drops unreadable envelopes. Other users who sent one cannot send that key to this device again. */
function rejectEnvelopes(core: Core, conversationId: string, device: Device, keyIds: string[]) {
  core.db.transaction(() => {
    for (const keyId of keyIds) {
      core.db.run(
        `INSERT OR IGNORE INTO chat_key_refusals (deviceId, keyId, senderId)
         SELECT deviceId, keyId, userId FROM chat_key_envelopes
           JOIN devices ON devices.id = json_extract(encryptedKey, '$.sd')
          WHERE conversationId = ? AND deviceId = ? AND keyId = ? AND userId <> ?`,
        conversationId,
        device.id,
        keyId,
        device.userId,
      );
      core.db.run(
        'DELETE FROM chat_key_envelopes WHERE conversationId = ? AND deviceId = ? AND keyId = ?',
        conversationId,
        device.id,
        keyId,
      );
    }
  });
}

/** The key for titles is created by users who may set a title: in a group with topics, by anyone. */
function assertCanCreateKey(core: Core, conversationId: string, slot: string, account: Account) {
  if (slot !== META_SLOT) return;
  const chatAccess = requireChatAccess(core, conversationId, account.id);
  const { chat } = chatAccess;
  const hasTopics = chat.kind === 'group' && chat.topicsEnabled;
  if (isGroup(chat) && !hasTopics) assertOwnerOrAdmin(chatAccess, 'change_info');
}

function activateKey(
  core: Core,
  conversationId: string,
  slot: string,
  account: Account,
  body: Fields,
  actingDeviceId: string | null,
) {
  assertMember(core, conversationId, account);
  const keyVersion = integer(body, 'keyVersion', { min: 1 });
  const keyId = text(body, 'keyId', { pattern: KEY_ID_PATTERN });
  const active = findActiveKey(core, conversationId, slot);
  const isRetry = active?.keyVersion === keyVersion && active.keyId === keyId;
  if (isRetry) return;
  if (keyVersion !== (active?.keyVersion ?? 0) + 1) throw fail(409, 'another device was faster');
  if (slot === MESSAGE_SLOT && !active && !isEligible(core, conversationId)) {
    throw fail(403, 'this chat has no end-to-end key');
  }
  assertCanCreateKey(core, conversationId, slot, account);
  core.db.transaction(() => {
    const envelopes = core.db.all<{ deviceId: string }>(
      'SELECT deviceId FROM chat_key_envelopes WHERE conversationId = ? AND slot = ? AND keyVersion = ? AND keyId = ?',
      conversationId,
      slot,
      keyVersion,
      keyId,
    );
    if (envelopes.length === 0) throw fail(400, 'no envelopes were posted for this key');
    const receiverIds = new Set(envelopes.map(({ deviceId }) => deviceId));
    const isEnvelopeMissing = listKeyDevices(core, core.directory.memberIds(conversationId)).some(
      ({ id, createdAt, identityPublicKey }) =>
        !receiverIds.has(id) &&
        Date.parse(createdAt) < core.clock.now() - NEW_DEVICE_GRACE_MS &&
        canEncryptTo(identityPublicKey),
    );
    if (isEnvelopeMissing) throw fail(409, 'a device has no envelope for this key');
    const isRequiredKey = !active || (slot === MESSAGE_SLOT && isRotationNeeded(core, conversationId));
    if (!isRequiredKey) limitPerHour(core, `keys ${conversationId} ${slot} ${account.id}`, MAX_KEYS_PER_HOUR);
    core.db.run(
      'INSERT INTO chat_keys (conversationId, slot, keyVersion, keyId) VALUES (?, ?, ?, ?)',
      conversationId,
      slot,
      keyVersion,
      keyId,
    );
    core.db.run(
      'DELETE FROM chat_key_envelopes WHERE conversationId = ? AND slot = ? AND keyVersion = ? AND keyId <> ?',
      conversationId,
      slot,
      keyVersion,
      keyId,
    );
    if (slot === MESSAGE_SLOT) {
      core.db.run('DELETE FROM chat_key_rotations WHERE conversationId = ?', conversationId);
    }
  });
  core.events.sendToAccounts(
    core.directory.memberIds(conversationId),
    'conversation.e2e_updated',
    { conversationId },
    { exceptDeviceId: actingDeviceId },
  );
}

function findKeyId(core: Core, conversationId: string, slot: string, keyVersion: number) {
  return core.db.one<{ keyId: string }>(
    'SELECT keyId FROM chat_keys WHERE conversationId = ? AND slot = ? AND keyVersion = ?',
    conversationId,
    slot,
    keyVersion,
  )?.keyId;
}
