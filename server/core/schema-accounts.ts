/**
 * Tables of accounts, sessions, devices and keys. Times are ISO strings in UTC, flags 0 or 1.
 * `n` and `c` are the nonce and the ciphertext of encrypted data.
 * schema-migration.ts explains what can be changed here and how existing data is migrated.
 */
export const ACCOUNT_TABLES = `
CREATE TABLE IF NOT EXISTS accounts (
  id TEXT PRIMARY KEY,
  email TEXT NOT NULL UNIQUE,              -- lower case
  username TEXT NOT NULL,
  displayName TEXT NOT NULL,
  avatar TEXT,
  avatarFull TEXT,
  avatarKey TEXT,                          -- unguessable part of the avatar's URL
  bio TEXT,
  birthday TEXT,
  phone TEXT,                              -- digits only
  phoneVerified INTEGER NOT NULL DEFAULT 0,
  discoverEnabled INTEGER NOT NULL DEFAULT 1,
  isBot INTEGER NOT NULL DEFAULT 0,
  botWishes TEXT,                          -- JSON: the rights that a bot requests, by type of chat
  isDemo INTEGER NOT NULL DEFAULT 0,
  miniAppConsentAt TEXT,
  lastSeenAt TEXT,
  createdAt TEXT NOT NULL,
  bannedAt TEXT,
  deletedAt TEXT,
  loginSalt TEXT NOT NULL,                 -- base64, salt of the client's key derivation
  loginHash TEXT                           -- hash of the login key; null = no one can sign in
);
CREATE UNIQUE INDEX IF NOT EXISTS accounts_username ON accounts (lower(username)) WHERE deletedAt IS NULL;
CREATE INDEX IF NOT EXISTS accounts_phone ON accounts (phone);

CREATE TABLE IF NOT EXISTS devices (
  id TEXT PRIMARY KEY,
  userId TEXT NOT NULL REFERENCES accounts (id),
  identityPublicKey TEXT NOT NULL,
  signingPublicKey TEXT NOT NULL,
  signedPrekeyPublic TEXT NOT NULL,
  signedPrekeySignature TEXT NOT NULL,
  name TEXT NOT NULL,
  platform TEXT NOT NULL,
  model TEXT,
  appVersion TEXT,
  capabilities TEXT NOT NULL,              -- JSON list
  createdAt TEXT NOT NULL,
  lastSeenAt TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS devices_user ON devices (userId);

CREATE TABLE IF NOT EXISTS sessions (
  id TEXT PRIMARY KEY,
  userId TEXT NOT NULL REFERENCES accounts (id),
  deviceId TEXT REFERENCES devices (id) ON DELETE SET NULL,
  refreshHash TEXT NOT NULL UNIQUE,
  previousRefreshHash TEXT,                -- valid until the newer pair is first used
  tokenNumber INTEGER NOT NULL DEFAULT 1,  -- increases with every refresh
  createdAt TEXT NOT NULL,
  lastUsedAt TEXT NOT NULL,
  endedAt TEXT,
  endReason TEXT                           -- 'device' if its device was removed
);
CREATE INDEX IF NOT EXISTS sessions_user ON sessions (userId);
CREATE INDEX IF NOT EXISTS sessions_device ON sessions (deviceId);
CREATE INDEX IF NOT EXISTS sessions_previous ON sessions (previousRefreshHash);

CREATE TABLE IF NOT EXISTS prekeys (
  deviceId TEXT NOT NULL REFERENCES devices (id) ON DELETE CASCADE,
  publicKey TEXT NOT NULL,
  PRIMARY KEY (deviceId, publicKey)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS push_tokens (
  deviceId TEXT NOT NULL REFERENCES devices (id) ON DELETE CASCADE,
  provider TEXT NOT NULL,                  -- '' = relay token
  token TEXT NOT NULL,
  details TEXT NOT NULL,                   -- JSON
  PRIMARY KEY (deviceId, provider)
) WITHOUT ROWID;

-- Parts of the demo data that have already been written.
CREATE TABLE IF NOT EXISTS demo_areas (name TEXT PRIMARY KEY) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS app_feedback (
  userId TEXT PRIMARY KEY REFERENCES accounts (id),
  rating INTEGER NOT NULL,
  text TEXT,
  details TEXT NOT NULL,
  createdAt TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS account_keys (
  userId TEXT PRIMARY KEY REFERENCES accounts (id),
  keyVersion INTEGER NOT NULL,
  keyId TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS account_key_envelopes (
  deviceId TEXT NOT NULL REFERENCES devices (id) ON DELETE CASCADE,
  keyVersion INTEGER NOT NULL,
  encryptedKey TEXT NOT NULL,
  senderSigningPublicKey TEXT,             -- null = the sender's device was removed before this column existed
  PRIMARY KEY (deviceId, keyVersion)
) WITHOUT ROWID;
UPDATE account_key_envelopes
   SET senderSigningPublicKey =
       (SELECT signingPublicKey FROM devices WHERE id = json_extract(encryptedKey, '$.sd'))
 WHERE senderSigningPublicKey IS NULL AND json_valid(encryptedKey);
CREATE TABLE IF NOT EXISTS account_archives (
  userId TEXT PRIMARY KEY REFERENCES accounts (id),
  keyVersion INTEGER NOT NULL,
  keyId TEXT NOT NULL,
  n TEXT NOT NULL,
  c TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS chat_key_backups (
  number INTEGER PRIMARY KEY AUTOINCREMENT,
  userId TEXT NOT NULL REFERENCES accounts (id),
  conversationId TEXT NOT NULL,
  slot TEXT NOT NULL,
  keyVersion INTEGER NOT NULL,
  keyId TEXT NOT NULL,
  accountKeyId TEXT NOT NULL,
  n TEXT NOT NULL,
  c TEXT NOT NULL,
  UNIQUE (userId, conversationId, slot, keyVersion)
);

-- Current and former key versions. The highest is the active one.
CREATE TABLE IF NOT EXISTS chat_keys (
  conversationId TEXT NOT NULL,
  slot TEXT NOT NULL,                      -- '' = messages, 'meta' = titles
  keyVersion INTEGER NOT NULL,
  keyId TEXT NOT NULL,
  PRIMARY KEY (conversationId, slot, keyVersion)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS chat_key_envelopes (
  conversationId TEXT NOT NULL,
  slot TEXT NOT NULL,
  keyVersion INTEGER NOT NULL,
  deviceId TEXT NOT NULL REFERENCES devices (id) ON DELETE CASCADE,
  keyId TEXT NOT NULL,
  encryptedKey TEXT NOT NULL,
  senderSigningPublicKey TEXT,             -- null = the sender's device was removed before this column existed
  PRIMARY KEY (conversationId, slot, keyVersion, deviceId, keyId)
) WITHOUT ROWID;
UPDATE chat_key_envelopes
   SET senderSigningPublicKey =
       (SELECT signingPublicKey FROM devices WHERE id = json_extract(encryptedKey, '$.sd'))
 WHERE senderSigningPublicKey IS NULL AND json_valid(encryptedKey);
CREATE INDEX IF NOT EXISTS chat_key_envelopes_device ON chat_key_envelopes (deviceId, conversationId);
-- Senders whose envelope a device could not decrypt: it accepts that key only from other users.
CREATE TABLE IF NOT EXISTS chat_key_refusals (
  deviceId TEXT NOT NULL REFERENCES devices (id) ON DELETE CASCADE,
  keyId TEXT NOT NULL,
  senderId TEXT NOT NULL,
  PRIMARY KEY (deviceId, keyId, senderId)
) WITHOUT ROWID;
-- Devices that have requested keys of a chat. Deleted when they receive one and have the active key.
CREATE TABLE IF NOT EXISTS chat_key_requests (
  conversationId TEXT NOT NULL,
  deviceId TEXT NOT NULL REFERENCES devices (id) ON DELETE CASCADE,
  requestedAt TEXT NOT NULL,
  PRIMARY KEY (conversationId, deviceId)
) WITHOUT ROWID;
-- Chats that need a new key version, because a member left or a device was removed.
CREATE TABLE IF NOT EXISTS chat_key_rotations (conversationId TEXT PRIMARY KEY) WITHOUT ROWID;
-- The first key version for members who may not read earlier history.
CREATE TABLE IF NOT EXISTS chat_key_starts (
  conversationId TEXT NOT NULL,
  userId TEXT NOT NULL,
  keyVersion INTEGER NOT NULL,
  PRIMARY KEY (conversationId, userId)
) WITHOUT ROWID;
`;
