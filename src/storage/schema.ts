import type { RawDb } from '@/platform/sql';
import { createDevLogger } from '@/tools/dev-logger';
import { getColumnDeclarations } from './field-types';
import {
  CALL_FIELDS,
  CHAT_FIELDS,
  CONTACT_FIELDS,
  MESSAGE_FIELDS,
  OUTGOING_FIELDS,
  SPACE_FIELDS,
  TRANSFER_FIELDS,
} from './fields';

/**
 * All tables of an account's database. The schema only grows: a new table is one more entry, a new column one
 * more line, with a default or nullable. No version is stored: each open compares the existing schema with
 * this list.
 */
interface Table {
  name: string;
  /** One declaration per line. */
  columns: string;
  constraint?: string;
  /** Statements that copy data from the tables that held it before this one existed. */
  copyStatements?: string[];
}

const TABLES: Table[] = [
  { name: 'local_conversations', columns: getColumnDeclarations(CHAT_FIELDS) },
  { name: 'local_messages', columns: getColumnDeclarations(MESSAGE_FIELDS) },
  {
    name: 'local_message_views',
    columns: `
      messageId TEXT PRIMARY KEY NOT NULL
      conversationId TEXT NOT NULL
      renderText TEXT
      decodeStatus TEXT NOT NULL
      decodedAt TEXT`,
  },
  {
    name: 'local_message_reactions',
    columns: `
      messageId TEXT NOT NULL
      userId TEXT NOT NULL
      emoji TEXT NOT NULL`,
    constraint: 'PRIMARY KEY (messageId, userId)',
  },
  {
    name: 'local_attachment_reactions',
    columns: `
      messageId TEXT NOT NULL
      userId TEXT NOT NULL
      attachmentId TEXT NOT NULL
      emoji TEXT NOT NULL`,
    constraint: 'PRIMARY KEY (messageId, userId, attachmentId)',
  },
  {
    name: 'conversation_sync_state',
    columns: `
      conversationId TEXT PRIMARY KEY NOT NULL
      newestSequence TEXT
      oldestSequence TEXT
      nextHistoryCursor TEXT
      hasMoreHistory INTEGER NOT NULL DEFAULT 1
      lastSyncedAt TEXT
      changeRevision TEXT`,
  },
  { name: 'pending_outgoing_messages', columns: getColumnDeclarations(OUTGOING_FIELDS) },
  {
    name: 'own_read_marks',
    columns: `
      conversationId TEXT PRIMARY KEY NOT NULL
      sequence INTEGER NOT NULL
      toldSequence INTEGER NOT NULL DEFAULT 0`,
  },
  {
    name: 'peer_read_marks',
    columns: `
      conversationId TEXT NOT NULL
      userId TEXT NOT NULL
      sequence INTEGER NOT NULL
      readAt TEXT NOT NULL`,
    constraint: 'PRIMARY KEY (conversationId, userId)',
  },
  {
    name: 'local_group_key_state',
    columns: `
      conversationId TEXT PRIMARY KEY NOT NULL
      activeVersion INTEGER NOT NULL
      status TEXT NOT NULL
      updatedAt TEXT NOT NULL`,
  },
  {
    name: 'local_device_state',
    columns: `
      id INTEGER PRIMARY KEY CHECK (id = 1)
      deviceId TEXT
      identityPublicKey TEXT
      registeredAt TEXT
      lastPrekeyUploadAt TEXT
      lastPrekeyCount INTEGER`,
  },
  {
    name: 'local_session_state',
    columns: `
      conversationId TEXT PRIMARY KEY NOT NULL
      peerUserId TEXT NOT NULL
      peerDeviceId TEXT NOT NULL
      establishedAt TEXT NOT NULL`,
  },
  {
    name: 'local_contact_aliases',
    columns: `
      contactUserId TEXT PRIMARY KEY NOT NULL
      decryptedAlias TEXT
      decryptedAliasVersion INTEGER NOT NULL`,
  },
  {
    name: 'local_contact_notes',
    columns: `
      contactUserId TEXT PRIMARY KEY NOT NULL
      decryptedNote TEXT
      decryptedNoteVersion INTEGER NOT NULL`,
  },
  {
    name: 'local_contact_photos',
    columns: `
      contactUserId TEXT PRIMARY KEY NOT NULL
      decryptedPhoto TEXT
      decryptedPhotoVersion INTEGER NOT NULL`,
  },
  {
    name: 'local_contact_device_photos',
    columns: `
      contactUserId TEXT PRIMARY KEY NOT NULL
      photo TEXT NOT NULL`,
  },
  {
    name: 'local_contact_custom_photos',
    columns: `
      contactUserId TEXT PRIMARY KEY NOT NULL
      customPhotoUri TEXT`,
  },
  { name: 'local_contacts', columns: getColumnDeclarations(CONTACT_FIELDS) },
  { name: 'local_removed_contacts', columns: 'userId TEXT PRIMARY KEY NOT NULL' },
  { name: 'local_attachment_transfers', columns: getColumnDeclarations(TRANSFER_FIELDS) },
  {
    name: 'local_reaction_usage',
    columns: `
      emoji TEXT PRIMARY KEY NOT NULL
      count INTEGER NOT NULL DEFAULT 0
      lastUsedAt TEXT NOT NULL`,
  },
  {
    name: 'local_feed_cache',
    columns: `
      key TEXT PRIMARY KEY NOT NULL
      json TEXT NOT NULL
      updatedAt TEXT NOT NULL`,
  },
  {
    name: 'local_ui_state',
    columns: `
      id INTEGER PRIMARY KEY CHECK (id = 1)
      activeSpaceId TEXT
      syncContactsEnabled INTEGER NOT NULL DEFAULT 1
      frequentContactsHintEnabled INTEGER NOT NULL DEFAULT 1
      callsSeenAt TEXT
      birthdayReminderDismissed INTEGER NOT NULL DEFAULT 0
      phoneReminderDismissed INTEGER NOT NULL DEFAULT 0
      birthdayReminderDismissedAt TEXT
      phoneReminderDismissedAt TEXT
      botCards TEXT
      miniAppConsents TEXT
      linkPreviews TEXT
      replyKeyboards TEXT
      contactSpaces TEXT`,
  },
  {
    name: 'claimed_notification_replies',
    columns: `
      replyId TEXT PRIMARY KEY NOT NULL
      claimedAt TEXT NOT NULL`,
  },
  {
    name: 'pending_operations',
    columns: `
      operationId TEXT PRIMARY KEY NOT NULL
      dedupeKey TEXT NOT NULL
      kind TEXT NOT NULL
      conversationId TEXT NOT NULL
      targetId TEXT
      payload TEXT
      createdAt TEXT NOT NULL
      attemptCount INTEGER NOT NULL DEFAULT 0
      lastErrorMessage TEXT`,
  },
  {
    name: 'message_plans',
    columns: `
      planId TEXT PRIMARY KEY NOT NULL
      kind TEXT NOT NULL
      conversationId TEXT NOT NULL
      payload TEXT NOT NULL
      createdAt TEXT NOT NULL`,
    copyStatements: [
      `INSERT INTO message_plans SELECT operationId, kind, conversationId, payload, createdAt
        FROM pending_operations WHERE kind IN ('message_files', 'message_recall')`,
      "DELETE FROM pending_operations WHERE kind IN ('message_files', 'message_recall')",
    ],
  },
  { name: 'local_spaces', columns: getColumnDeclarations(SPACE_FIELDS) },
  {
    name: 'local_space_member_tags',
    columns: `
      spaceId TEXT NOT NULL
      userId TEXT NOT NULL
      tag TEXT`,
    constraint: 'PRIMARY KEY (spaceId, userId)',
  },
  {
    name: 'local_conversation_members',
    columns: `
      conversationId TEXT NOT NULL
      userId TEXT NOT NULL
      role TEXT NOT NULL
      joinedAt TEXT NOT NULL
      membershipVersion INTEGER NOT NULL
      displayName TEXT
      username TEXT
      email TEXT NOT NULL
      avatar TEXT
      isOnline INTEGER NOT NULL DEFAULT 0
      lastSeenAt TEXT
      avatarUrl TEXT
      tag TEXT`,
    constraint: 'PRIMARY KEY (conversationId, userId)',
  },
  { name: 'local_calls', columns: getColumnDeclarations(CALL_FIELDS) },
  {
    name: 'local_inbox_state',
    columns: `
      id INTEGER PRIMARY KEY NOT NULL
      revision TEXT NOT NULL DEFAULT '0'
      hasBaseline INTEGER NOT NULL DEFAULT 0
      needsFullSync INTEGER NOT NULL DEFAULT 0
      lastSyncAt TEXT`,
  },
  // Chats that the inbox has reported and whose messages may not be stored yet.
  { name: 'chats_to_ingest', columns: 'conversationId TEXT PRIMARY KEY NOT NULL' },
];

type Index = [name: string, statement: string];

const INDEXES: Index[] = [
  [
    'idx_local_messages_conv_seq',
    'CREATE INDEX IF NOT EXISTS idx_local_messages_conv_seq ON local_messages (conversationId, sequence)',
  ],
  [
    'idx_local_messages_conv_client',
    `CREATE UNIQUE INDEX IF NOT EXISTS idx_local_messages_conv_client
      ON local_messages (conversationId, senderId, clientMessageId)`,
  ],
  [
    'idx_pending_operations_dedupe',
    'CREATE UNIQUE INDEX IF NOT EXISTS idx_pending_operations_dedupe ON pending_operations (dedupeKey)',
  ],
  [
    'idx_local_calls_created',
    'CREATE INDEX IF NOT EXISTS idx_local_calls_created ON local_calls (createdAt DESC)',
  ],
];

/** Everything works without these, only slower. */
const PERFORMANCE_INDEXES: Index[] = [
  [
    'idx_local_messages_conv_seqint',
    `CREATE INDEX IF NOT EXISTS idx_local_messages_conv_seqint
      ON local_messages (conversationId, CAST(sequence AS INTEGER))`,
  ],
  [
    'idx_local_messages_discussion',
    `CREATE INDEX IF NOT EXISTS idx_local_messages_discussion
      ON local_messages (discussionConversationId) WHERE discussionConversationId IS NOT NULL`,
  ],
  [
    'idx_local_messages_expires',
    `CREATE INDEX IF NOT EXISTS idx_local_messages_expires
      ON local_messages (expiresAt) WHERE expiresAt IS NOT NULL`,
  ],
];

const log = createDevLogger('local-db');

/**
 * Returns the names of all tables, indexes and columns ("table.column") of the open database, in one call.
 */
async function readExistingNames(db: RawDb): Promise<Set<string>> {
  const rows = await db.getAll<{ name: string }>(
    `SELECT name FROM sqlite_master
      UNION ALL
      SELECT tables.name || '.' || columns.name
      FROM sqlite_master AS tables, pragma_table_info(tables.name) AS columns
      WHERE tables.type = 'table'`,
  );
  return new Set(rows.map((row) => row.name));
}

function splitColumnDeclarations(table: Table): string[] {
  return table.columns
    .trim()
    .split('\n')
    .map((line) => line.trim());
}

const getMissingColumnStatements = (table: Table, existing: Set<string>) =>
  splitColumnDeclarations(table)
    .filter((declaration) => !existing.has(`${table.name}.${declaration.split(' ')[0]}`))
    .map((declaration) => `ALTER TABLE ${table.name} ADD COLUMN ${declaration}`);

function createTableStatement(table: Table): string {
  const parts = [...splitColumnDeclarations(table), ...(table.constraint ? [table.constraint] : [])];
  return `CREATE TABLE IF NOT EXISTS ${table.name} (${parts.join(', ')})`;
}

/** Creates only these tables, for a small database that is saved as an image. */
export async function createTables(db: RawDb, names: readonly string[]): Promise<void> {
  for (const table of TABLES) if (names.includes(table.name)) await db.exec(createTableStatement(table));
}

function getMissingStatements(existing: Set<string>): string[] {
  const tables = TABLES.flatMap((table) =>
    existing.has(table.name)
      ? getMissingColumnStatements(table, existing)
      : [createTableStatement(table), ...(table.copyStatements ?? [])],
  );
  const indexes = INDEXES.filter(([name]) => !existing.has(name)).map(([, statement]) => statement);
  return [...tables, ...indexes];
}

/**
 * Migrates the database to the current schema; runs on every open. If nothing is missing it takes a single
 * query, because engine calls are expensive in a browser.
 */
export async function initializeSchema(db: RawDb): Promise<void> {
  const existing = await readExistingNames(db);
  const missing = getMissingStatements(existing);
  if (missing.length > 0) {
    try {
      await db.batch(
        missing.map((statement) => [statement]),
        { transaction: true },
      );
    } catch (error) {
      // Another connection has migrated the database in the meantime.
      if (String(error).includes('duplicate column name')) return initializeSchema(db);
      log('schema step failed', { error: String(error) });
      throw error;
    }
  }
  for (const [name, statement] of PERFORMANCE_INDEXES) {
    if (existing.has(name)) continue;
    await db
      .exec(statement)
      .catch((error) => log('performance index skipped', { name, error: String(error) }));
  }
}
