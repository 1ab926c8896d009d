/** Devices: registration with their public keys, prekeys, sessions, push tokens. */
import { createPublicKey, randomUUID, verify } from 'node:crypto';
import { requestKey, rotateAllChatKeys } from '../core/chat-keys.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, optionalText, records, text, texts } from '../core/input.ts';
import { limitPerHour } from '../core/rate-limit.ts';
import { defineRoutes } from '../core/routes.ts';
import { endSessions } from '../core/tokens.ts';

export interface Device {
  id: string;
  userId: string;
  identityPublicKey: string;
  signingPublicKey: string;
  signedPrekeyPublic: string;
  signedPrekeySignature: string;
  name: string;
  platform: string;
  model: string | null;
  appVersion: string | null;
  /** JSON list */
  capabilities: string;
  createdAt: string;
  lastSeenAt: string;
}

const DAY_SECONDS = 86_400;
const MAX_PREKEYS = 200;
/** Every new chat key is encrypted for each member device, and every removed device requires a new key. */
const MAX_DEVICES = 20;
const MAX_REGISTRATIONS_PER_HOUR = 200;
/** DER prefix for a raw Ed25519 public key, so that Node can read it. */
const ED25519_PREFIX = Buffer.from('302a300506032b6570032100', 'hex');

export const deviceRoutes = defineRoutes((api) => {
  api.post('/devices/register', ({ core, account, body, sessionId, deviceId }) => {
    const keys = readKeys(body);
    const existing = deviceId && core.db.one<Device>('SELECT * FROM devices WHERE id = ?', deviceId);
    // A second browser tab registers the same device.
    if (existing && existing.identityPublicKey === keys.identityPublicKey)
      return { device: { id: existing.id } };
    limitPerHour(core, `devices ${account.id}`, MAX_REGISTRATIONS_PER_HOUR);

    const id = randomUUID();
    core.db.transaction(() => {
      core.db.run(
        `INSERT INTO devices (id, userId, identityPublicKey, signingPublicKey, signedPrekeyPublic,
           signedPrekeySignature, name, platform, model, appVersion, capabilities, createdAt, lastSeenAt)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        id,
        account.id,
        keys.identityPublicKey,
        keys.signingPublicKey,
        keys.signedPrekeyPublic,
        keys.signedPrekeySignature,
        text(body, 'name', { max: 200 }),
        text(body, 'platform', { max: 50 }),
        optionalText(body, 'model', { max: 200 }),
        optionalText(body, 'appVersion', { max: 50 }),
        readCapabilities(body),
        core.clock.iso(),
        core.clock.iso(),
      );
      core.db.run('UPDATE sessions SET deviceId = ? WHERE id = ?', id, sessionId);
      if (existing) removeDevice(core, existing, { keepSessionId: sessionId });
      for (const device of findSurplusDevices(core, account.id, id)) removeDevice(core, device);
    });
    core.events.setSessionDevice(sessionId, id);
    core.events.sendToAccount(account.id, 'account.key_needed', {}, { exceptDeviceId: id });
    for (const chatId of core.directory.chatIdsOf(account.id)) requestKey(core, chatId, id);
    const hasOtherDevices = core.db.one('SELECT 1 FROM devices WHERE userId = ? AND id <> ?', account.id, id);
    if (hasOtherDevices) {
      // The name shown in the user's device list.
      const name = optionalText(body, 'model', { max: 200 }) || text(body, 'name', { max: 200 });
      const message = `Вход с нового устройства: ${name}`;
      core.directory.sendNotice(account.id, { type: 'DEVICE_REGISTERED', message });
    }
    return { device: { id } };
  });

  api.post('/devices/prekeys', ({ core, account, body }) => {
    const device = requireOwnDevice(core, account.id, text(body, 'deviceId'));
    const prekeys = records(body, 'prekeys', 100).map((prekey) => readKey(prekey, 'publicKey', 32));
    let addedCount = 0;
    core.db.transaction(() => {
      const freeSlots = MAX_PREKEYS - countPrekeys(core, device.id);
      for (const publicKey of prekeys.slice(0, Math.max(0, freeSlots))) {
        addedCount += core.db.run(
          'INSERT OR IGNORE INTO prekeys (deviceId, publicKey) VALUES (?, ?)',
          device.id,
          publicKey,
        ).changes;
      }
    });
    return { addedCount };
  });

  api.get('/devices/me/prekeys/status', ({ core, account, query }) => {
    const device = requireOwnDevice(core, account.id, text(query, 'deviceId'));
    return { availableCount: countPrekeys(core, device.id) };
  });

  api.post('/devices/me/app-version', ({ core, account, body }) => {
    const device = requireOwnDevice(core, account.id, text(body, 'deviceId'));
    core.db.run(
      'UPDATE devices SET appVersion = ?, model = coalesce(?, model), name = ?, capabilities = ? WHERE id = ?',
      text(body, 'appVersion', { max: 50 }),
      optionalText(body, 'model', { max: 200 }),
      text(body, 'name', { max: 200 }),
      readCapabilities(body),
      device.id,
    );
  });

  api.get('/devices/:userId/bundle', ({ core, params }) => {
    const devices = core.db.all<Device & { prekey: string | null }>(
      `SELECT *, (SELECT publicKey FROM prekeys WHERE deviceId = devices.id LIMIT 1) AS prekey
         FROM devices WHERE userId = ? ORDER BY createdAt`,
      params.userId,
    );
    return {
      devices: devices.map((device) => ({
        deviceId: device.id,
        identityPublicKey: device.identityPublicKey,
        signingPublicKey: device.signingPublicKey,
        signedPrekeyPublic: device.signedPrekeyPublic,
        signedPrekeySignature: device.signedPrekeySignature,
        ...(device.prekey ? { oneTimePrekeyPublicKey: device.prekey } : {}),
      })),
    };
  });

  api.get('/devices/me/sessions', ({ core, account, deviceId }) => {
    const devices = core.db.all<Device>(
      `SELECT * FROM devices WHERE userId = ?
          AND EXISTS (SELECT 1 FROM sessions WHERE deviceId = devices.id AND endedAt IS NULL)
        ORDER BY lastSeenAt DESC`,
      account.id,
    );
    return {
      devices: devices.map((device) => ({
        id: device.id,
        isCurrent: device.id === deviceId,
        name: device.name,
        model: device.model,
        platform: device.platform,
        appVersion: device.appVersion,
        lastSeenAt: device.lastSeenAt,
      })),
    };
  });

  api.post('/devices/me/sessions/revoke-others', ({ core, account, body, deviceId }) => {
    if (!deviceId || text(body, 'keepDeviceId') !== deviceId)
      throw fail(403, 'keepDeviceId is not this device');
    const others = core.db.all<Device>(
      'SELECT * FROM devices WHERE userId = ? AND id <> ?',
      account.id,
      deviceId,
    );
    if (others.length > 0) assertCanRevokeOthers(core, requireOwnDevice(core, account.id, deviceId));
    core.db.transaction(() => {
      for (const device of others) removeDevice(core, device);
      if (others.length > 0) rotateAllChatKeys(core, account.id);
      const sessionsWithoutDevice = core.db.all<{ id: string }>(
        'SELECT id FROM sessions WHERE userId = ? AND deviceId IS NULL AND endedAt IS NULL',
        account.id,
      );
      endSessions(core, sessionsWithoutDevice);
    });
    return { revoked: others.length };
  });

  api.delete('/devices/:id', ({ core, account, params, deviceId }) => {
    const device = requireOwnDevice(core, account.id, params.id);
    if (device.id !== deviceId) {
      assertCanRevokeOthers(core, deviceId ? requireOwnDevice(core, account.id, deviceId) : undefined);
    }
    core.db.transaction(() => {
      removeDevice(core, device);
      // After a sign-out, the chats keep their keys: members can restore those from their backup on any new
      // device, but would get new ones there only while someone who has them is online.
      if (device.id !== deviceId) rotateAllChatKeys(core, account.id);
    });
  });

  api.post('/devices/:id/push-token', ({ core, account, params, body }) => {
    const device = requireOwnDevice(core, account.id, params.id);
    const { token: _token, provider: _provider, ...rest } = body;
    const details = JSON.stringify(rest);
    if (details.length > 5000) throw fail(400, 'too many details');
    core.db.run(
      'INSERT OR REPLACE INTO push_tokens (deviceId, provider, token, details) VALUES (?, ?, ?, ?)',
      device.id,
      optionalText(body, 'provider', { pattern: /^(FCM|HMS|)$/ }) ?? '',
      text(body, 'token', { max: 5000 }),
      details,
    );
  });

  api.delete('/devices/:id/push-token', ({ core, account, params }) => {
    core.db.run(
      'DELETE FROM push_tokens WHERE deviceId = ?',
      requireOwnDevice(core, account.id, params.id).id,
    );
  });
});

/** Throws 404 for another user's device too. */
export function requireOwnDevice(core: Core, userId: string, deviceId: string) {
  const device = core.db.one<Device>('SELECT * FROM devices WHERE id = ? AND userId = ?', deviceId, userId);
  if (!device) throw fail(404, 'no such device');
  return device;
}

export function removeDevice(core: Core, device: Device, { keepSessionId }: { keepSessionId?: string } = {}) {
  const sessions = core.db.all<{ id: string }>(
    'SELECT id FROM sessions WHERE deviceId = ? AND endedAt IS NULL AND id <> ?',
    device.id,
    keepSessionId ?? '',
  );
  endSessions(core, sessions, 'device');
  // Also deletes its prekeys, envelopes and push tokens.
  core.db.run('DELETE FROM devices WHERE id = ?', device.id);
}

/**
 * Returns the devices above the limit. Those without a session are the first to go, then those that are too
 * new to end others, then the least recently seen.
 */
function findSurplusDevices(core: Core, userId: string, newDeviceId: string) {
  const lockedSince = core.clock.now() - core.switches.revokeLockDays * DAY_SECONDS * 1000;
  return core.db.all<Device>(
    `SELECT * FROM devices WHERE userId = ? AND id <> ?
      ORDER BY EXISTS (SELECT 1 FROM sessions WHERE deviceId = devices.id AND endedAt IS NULL) DESC,
               createdAt <= ? DESC, lastSeenAt DESC
      LIMIT -1 OFFSET ?`,
    userId,
    newDeviceId,
    new Date(lockedSince).toISOString(),
    MAX_DEVICES - 1,
  );
}

/** A thief who has just signed in must not be able to remove the owner's devices. */
function assertCanRevokeOthers(core: Core, device: Device | undefined) {
  const lockSeconds = core.switches.revokeLockDays * DAY_SECONDS;
  const ageSeconds = device ? (core.clock.now() - Date.parse(device.createdAt)) / 1000 : 0;
  if (ageSeconds >= lockSeconds) return;
  throw fail(403, 'this device is too new to sign out others', {
    errorCode: 'NEW_DEVICE_REVOKE_LOCKED',
    retryAfterSeconds: Math.ceil(lockSeconds - ageSeconds),
  });
}

function countPrekeys(core: Core, deviceId: string) {
  return core.db.one<{ count: number }>('SELECT count(*) AS count FROM prekeys WHERE deviceId = ?', deviceId)!
    .count;
}

function readKeys(body: Fields) {
  const keys = {
    identityPublicKey: readKey(body, 'identityPublicKey', 32),
    signingPublicKey: readKey(body, 'signingPublicKey', 32),
    signedPrekeyPublic: readKey(body, 'signedPrekeyPublic', 32),
    signedPrekeySignature: readKey(body, 'signedPrekeySignature', 64),
  };
  const signingKey = createPublicKey({
    key: Buffer.concat([ED25519_PREFIX, Buffer.from(keys.signingPublicKey, 'base64')]),
    format: 'der',
    type: 'spki',
  });
  const isSigned = verify(
    null,
    Buffer.from(keys.signedPrekeyPublic, 'base64'),
    signingKey,
    Buffer.from(keys.signedPrekeySignature, 'base64'),
  );
  if (!isSigned) throw fail(400, 'the prekey signature does not match');
  return keys;
}

/** Reads a key of exactly `length` bytes in standard base64 with padding. */
function readKey(fields: Fields, name: string, length: number) {
  const key = text(fields, name, { max: 200 });
  const bytes = Buffer.from(key, 'base64');
  if (bytes.length !== length || bytes.toString('base64') !== key) throw fail(400, `bad key: ${name}`);
  return key;
}

function readCapabilities(body: Fields) {
  return JSON.stringify(body.capabilities === undefined ? [] : texts(body, 'capabilities', 50));
}
