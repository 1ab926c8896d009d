/**
 * The account key: its envelopes for the user's devices, its archive encrypted with the password, and the
 * backup of chat keys encrypted with the account key.
 */
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, integer, KEY_ID_PATTERN, record, records, text } from '../core/input.ts';
import { createKdf } from '../core/login-key.ts';
import { defineRoutes } from '../core/routes.ts';
import { requireOwnDevice } from './devices.ts';
import { readEnvelopes } from './keys-envelopes.ts';

interface Archive {
  keyVersion: number;
  keyId: string;
  /** Nonce */
  n: string;
  /** Ciphertext */
  c: string;
}

interface KeyBackup extends Archive {
  number: number;
  conversationId: string;
  slot: string;
  accountKeyId: string;
}

export const accountKeyRoutes = defineRoutes((api) => {
  api.get('/devices/account-key', ({ core, account, query }) => {
    const device = requireOwnDevice(core, account.id, text(query, 'deviceId'));
    const key = findCurrentKey(core, account.id);
    const devices = core.db.all<{
      deviceId: string;
      identityPublicKey: string;
      signingPublicKey: string;
      encryptedKey: string | null;
      senderSigningPublicKey: string | null;
    }>(
      `SELECT id AS deviceId, identityPublicKey, signingPublicKey, encryptedKey, senderSigningPublicKey
         FROM devices
         LEFT JOIN account_key_envelopes ON deviceId = id AND keyVersion = ?
        WHERE userId = ? ORDER BY createdAt, id`,
      key?.keyVersion,
      account.id,
    );
    const own = devices.find(({ deviceId }) => deviceId === device.id);
    return {
      enabled: true,
      keyVersion: key?.keyVersion ?? null,
      keyId: key?.keyId ?? null,
      envelope: own?.encryptedKey ?? null,
      senderSigningPublicKey: own?.senderSigningPublicKey ?? null,
      devices: devices.map(({ encryptedKey, senderSigningPublicKey: _, ...publicKeys }) => ({
        ...publicKeys,
        holds: encryptedKey !== null,
      })),
    };
  });

  api.post('/devices/account-key/envelopes', ({ core, account, body }) => {
    const keyVersion = integer(body, 'keyVersion', { min: 1 });
    const keyId = text(body, 'keyId', { pattern: KEY_ID_PATTERN });
    const envelopes = readEnvelopes(core, body, account.id);
    for (const { deviceId } of envelopes) requireOwnDevice(core, account.id, deviceId);
    core.db.transaction(() => {
      const current = findCurrentKey(core, account.id);
      const isCurrentKey = keyVersion === current?.keyVersion && keyId === current.keyId;
      const isNewVersion = keyVersion === (current?.keyVersion ?? 0) + 1;
      if (!isCurrentKey && !isNewVersion) throw fail(409, 'another device created this key version');
      if (isNewVersion && envelopes.length === 0) throw fail(400, 'a new key needs an envelope');
      if (isNewVersion) {
        core.db.run(
          'INSERT OR REPLACE INTO account_keys (userId, keyVersion, keyId) VALUES (?, ?, ?)',
          account.id,
          keyVersion,
          keyId,
        );
      }
      for (const { deviceId, encryptedKey, senderSigningPublicKey } of envelopes) {
        core.db.run(
          `INSERT OR REPLACE INTO account_key_envelopes
             (deviceId, keyVersion, encryptedKey, senderSigningPublicKey) VALUES (?, ?, ?, ?)`,
          deviceId,
          keyVersion,
          encryptedKey,
          senderSigningPublicKey,
        );
      }
    });
  });

  api.post('/devices/account-key/request', ({ core, account, body }) => {
    const device = requireOwnDevice(core, account.id, text(body, 'deviceId'));
    // It may be unable to verify an old envelope from a removed device. Without it, others see that the device
    // lacks the key.
    core.db.run(
      `DELETE FROM account_key_envelopes
        WHERE deviceId = ? AND json_extract(encryptedKey, '$.sd') NOT IN (SELECT id FROM devices)`,
      device.id,
    );
    core.events.sendToAccount(account.id, 'account.key_needed', {}, { exceptDeviceId: device.id });
  });

  api.get('/account-keys/archive', ({ core, account }) => {
    if (!account.loginHash) return { current: null };
    const archive = findArchive(core, account.id) ?? null;
    return { current: { kdf: createKdf(account.loginSalt), archive } };
  });

  api.put('/account-keys/archive', ({ core, account, body }) => {
    const archive = readArchive(body);
    const stored = findArchive(core, account.id);
    if (stored && archive.keyVersion < stored.keyVersion) throw fail(409, 'a newer archive is stored');
    storeArchive(core, account.id, archive);
  });

  api.get('/account-keys/chat-keys', ({ core, account, query }) => {
    const limit = integer(query, 'limit', { min: 1, max: 500, defaultValue: 500 });
    const rows = core.db.all<KeyBackup>(
      'SELECT * FROM chat_key_backups WHERE userId = ? AND number > ? ORDER BY number LIMIT ?',
      account.id,
      integer(query, 'after', { defaultValue: 0 }),
      limit + 1,
    );
    const page = rows.slice(0, limit);
    return {
      items: page.map(({ conversationId, slot, keyVersion, keyId, accountKeyId, n, c }) => ({
        conversationId,
        slot,
        keyVersion,
        keyId,
        accountKeyId,
        sealed: { n, c },
      })),
      ...(rows.length > limit ? { next: String(page.at(-1)!.number) } : {}),
    };
  });

  api.large.post('/account-keys/chat-keys', ({ core, account, body }) => {
    const items = records(body, 'items', 200).map((item) => {
      const sealed = record(item, 'sealed');
      return [
        text(item, 'conversationId', { max: 100 }),
        text(item, 'slot', { min: 0, max: 100 }),
        integer(item, 'keyVersion', { min: 1 }),
        text(item, 'keyId', { pattern: KEY_ID_PATTERN }),
        text(item, 'accountKeyId', { pattern: KEY_ID_PATTERN }),
        text(sealed, 'n', { max: 200 }),
        text(sealed, 'c', { max: 5000 }),
      ] as const;
    });
    core.db.transaction(() => {
      for (const item of items) {
        // A replaced item gets a new number, so that a reader already past the old one still receives it.
        core.db.run(
          `INSERT OR REPLACE INTO chat_key_backups
             (userId, conversationId, slot, keyVersion, keyId, accountKeyId, n, c) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
          account.id,
          ...item,
        );
      }
    });
  });
});

export function readArchive(fields: Fields): Archive {
  return {
    keyVersion: integer(fields, 'keyVersion', { min: 1 }),
    keyId: text(fields, 'keyId', { pattern: KEY_ID_PATTERN }),
    n: text(fields, 'n', { max: 200 }),
    c: text(fields, 'c', { max: 5000 }),
  };
}

export function storeArchive(core: Core, userId: string, archive: Archive | null) {
  core.db.run('DELETE FROM account_archives WHERE userId = ?', userId);
  if (!archive) return;
  core.db.run(
    'INSERT INTO account_archives (userId, keyVersion, keyId, n, c) VALUES (?, ?, ?, ?, ?)',
    userId,
    archive.keyVersion,
    archive.keyId,
    archive.n,
    archive.c,
  );
}

function findArchive(core: Core, userId: string) {
  return core.db.one<Archive>(
    'SELECT keyVersion, keyId, n, c FROM account_archives WHERE userId = ?',
    userId,
  );
}

function findCurrentKey(core: Core, userId: string) {
  return core.db.one<{ keyVersion: number; keyId: string }>(
    'SELECT keyVersion, keyId FROM account_keys WHERE userId = ?',
    userId,
  );
}
