/**
 * Tables of users, contacts, spaces, chats and messages. Times are ISO strings in UTC, flags 0 or 1.
 * schema-migration.ts explains what can be changed here and how existing data is migrated.
 */
export const MESSAGING_TABLES = `
CREATE TABLE IF NOT EXISTS privacy_settings (
  userId TEXT PRIMARY KEY REFERENCES accounts (id),
  settings TEXT NOT NULL                   -- JSON, only what differs from the defaults
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS contacts (
  ownerId TEXT NOT NULL REFERENCES accounts (id),
  userId TEXT NOT NULL REFERENCES accounts (id),
  isImported INTEGER NOT NULL,             -- from the phone book, never added manually
  aliasCiphertext TEXT,
  aliasVersion INTEGER NOT NULL DEFAULT 0,
  noteCiphertext TEXT,
  noteVersion INTEGER NOT NULL DEFAULT 0,
  photoCiphertext TEXT,
  photoVersion INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (ownerId, userId)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS contacts_user ON contacts (userId);
CREATE TABLE IF NOT EXISTS phonebook_entries (
  ownerId TEXT NOT NULL REFERENCES accounts (id),
  position INTEGER NOT NULL,
  phone TEXT NOT NULL,
  nameCiphertext TEXT NOT NULL,
  PRIMARY KEY (ownerId, position)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS blocks (
  number INTEGER PRIMARY KEY AUTOINCREMENT,
  userId TEXT NOT NULL REFERENCES accounts (id),
  blockedId TEXT NOT NULL REFERENCES accounts (id),
  UNIQUE (userId, blockedId)
);
CREATE TABLE IF NOT EXISTS reports (
  id TEXT PRIMARY KEY,
  reporterId TEXT NOT NULL REFERENCES accounts (id),
  reason TEXT NOT NULL,
  details TEXT NOT NULL,                   -- JSON
  createdAt TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS spaces (
  id TEXT PRIMARY KEY,
  nameCiphertext TEXT,
  nameCryptoFormat TEXT,
  descriptionCiphertext TEXT,
  avatarRef TEXT,
  createdAt TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS space_members (
  spaceId TEXT NOT NULL REFERENCES spaces (id) ON DELETE CASCADE,
  userId TEXT NOT NULL REFERENCES accounts (id),
  role TEXT NOT NULL,
  tag TEXT,
  displayName TEXT,                        -- the member's name in this space
  botRights TEXT,                          -- JSON list
  joinedAt TEXT NOT NULL,
  position INTEGER NOT NULL DEFAULT 0,     -- in the member's list of spaces
  muted INTEGER NOT NULL DEFAULT 0,
  mutedUntil TEXT,
  dndDays INTEGER,
  dndFromMinutes INTEGER,
  dndToMinutes INTEGER,
  dndTimezone TEXT,
  PRIMARY KEY (spaceId, userId)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS space_members_user ON space_members (userId);
CREATE TABLE IF NOT EXISTS space_join_requests (
  id TEXT PRIMARY KEY,
  spaceId TEXT NOT NULL REFERENCES spaces (id) ON DELETE CASCADE,
  inviterId TEXT NOT NULL REFERENCES accounts (id),
  inviteeId TEXT NOT NULL REFERENCES accounts (id),
  status TEXT NOT NULL,
  createdAt TEXT NOT NULL,
  expiresAt TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS space_join_requests_inviter ON space_join_requests (inviterId);
CREATE INDEX IF NOT EXISTS space_join_requests_invitee ON space_join_requests (inviteeId, spaceId);
-- A deleted space stays hidden, because the call log still names its members.
CREATE TABLE IF NOT EXISTS hidden_spaces (
  deviceId TEXT NOT NULL REFERENCES devices (id) ON DELETE CASCADE,
  spaceId TEXT NOT NULL,
  PRIMARY KEY (deviceId, spaceId)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS hiding_secrets (
  userId TEXT PRIMARY KEY REFERENCES accounts (id),
  codeWordHash TEXT,
  hiddenChatsVerifier TEXT                 -- JSON; the phrase itself never leaves the client
) WITHOUT ROWID;

-- Full-size avatars of chats and spaces, in a separate table because those rows are read all the time.
CREATE TABLE IF NOT EXISTS full_pictures (
  ownerId TEXT PRIMARY KEY,
  picture TEXT NOT NULL
);
-- Of all links of a chat or space, only the newest can be valid.
CREATE TABLE IF NOT EXISTS invite_links (
  token TEXT PRIMARY KEY,
  targetId TEXT NOT NULL,
  revokedAt TEXT
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS invite_links_target ON invite_links (targetId);

CREATE TABLE IF NOT EXISTS conversations (
  id TEXT PRIMARY KEY,
  kind TEXT NOT NULL,                      -- direct, group, channel, saved, notices, thread, feed
  spaceId TEXT NOT NULL,
  soleKey TEXT UNIQUE,                     -- unique key of a direct chat, saved messages or notices
  createdBy TEXT REFERENCES accounts (id),
  partnerId TEXT REFERENCES accounts (id), -- the other user in a direct chat
  createdAt TEXT NOT NULL,
  updatedAt TEXT NOT NULL,
  deletedAt TEXT,
  title TEXT,
  titleCiphertext TEXT,
  descriptionCiphertext TEXT,
  metadataCryptoFormat TEXT,
  metadataVersion INTEGER NOT NULL DEFAULT 0,
  titleUpdatedAt TEXT,
  groupStateVersion INTEGER NOT NULL DEFAULT 1,
  memberCount INTEGER NOT NULL DEFAULT 0,
  channelUsername TEXT,
  isOpen INTEGER NOT NULL DEFAULT 0,
  joinRequestsEnabled INTEGER NOT NULL DEFAULT 0,
  historyVisibleToNewMembers INTEGER,      -- null = the default for this kind of chat
  discussionsEnabled INTEGER NOT NULL DEFAULT 0,
  topicsEnabled INTEGER NOT NULL DEFAULT 0,
  topicsLayout TEXT NOT NULL DEFAULT 'tabs',
  isAutoJoined INTEGER NOT NULL DEFAULT 0, -- new members of the space join it automatically
  autoDeleteSeconds INTEGER,
  parentConversationId TEXT,               -- of a comment thread
  parentMessageId TEXT,
  commentCount INTEGER NOT NULL DEFAULT 0,
  lastSequence INTEGER,                    -- newest message, including deleted ones
  changeNumber INTEGER NOT NULL DEFAULT 0, -- increases with every change to a stored message
  purgeUpTo INTEGER,                       -- messages up to here are hidden and being deleted in batches
  avatarRef TEXT
);
CREATE UNIQUE INDEX IF NOT EXISTS conversations_name ON conversations (lower(channelUsername))
  WHERE channelUsername IS NOT NULL;
CREATE INDEX IF NOT EXISTS conversations_space ON conversations (spaceId, kind);
CREATE INDEX IF NOT EXISTS conversations_parent ON conversations (parentConversationId)
  WHERE parentConversationId IS NOT NULL;
CREATE INDEX IF NOT EXISTS conversations_purge ON conversations (purgeUpTo) WHERE purgeUpTo IS NOT NULL;

-- Includes everyone who has read or written in a comment thread. Former members keep their row, so that their
-- devices are notified.
CREATE TABLE IF NOT EXISTS conversation_members (
  conversationId TEXT NOT NULL REFERENCES conversations (id),
  userId TEXT NOT NULL REFERENCES accounts (id),
  role TEXT NOT NULL,
  joinedAt TEXT NOT NULL,
  leftAt TEXT,
  membershipVersion INTEGER NOT NULL DEFAULT 1,
  tag TEXT,
  botAdminRights TEXT,                     -- JSON list
  isBanned INTEGER NOT NULL DEFAULT 0,     -- may read, but not write
  visibleAfter INTEGER NOT NULL DEFAULT 0, -- messages up to here are invisible to the member
  countedAfter INTEGER NOT NULL DEFAULT 0, -- messages up to here never count as unread
  lastReadSequence INTEGER,
  readAt TEXT,
  unreadCount INTEGER NOT NULL DEFAULT 0,
  inboxRevision INTEGER NOT NULL DEFAULT 0,
  archived INTEGER NOT NULL DEFAULT 0,
  secret INTEGER NOT NULL DEFAULT 0,
  pinned INTEGER NOT NULL DEFAULT 0,
  hidden INTEGER NOT NULL DEFAULT 0,       -- removed from all lists until a new message arrives
  muted INTEGER NOT NULL DEFAULT 0,
  mutedUntil TEXT,
  dndDays INTEGER,
  dndFromMinutes INTEGER,
  dndToMinutes INTEGER,
  dndTimezone TEXT,
  PRIMARY KEY (conversationId, userId)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS conversation_members_inbox ON conversation_members (userId, inboxRevision);
CREATE INDEX IF NOT EXISTS conversation_members_unread ON conversation_members (userId) WHERE unreadCount > 0;
CREATE INDEX IF NOT EXISTS conversation_members_read ON conversation_members (conversationId, lastReadSequence);
CREATE INDEX IF NOT EXISTS conversation_members_muted ON conversation_members (mutedUntil)
  WHERE mutedUntil IS NOT NULL;

-- One counter per account. Its new value is copied to the member's row of the chat that changed.
CREATE TABLE IF NOT EXISTS inboxes (
  userId TEXT PRIMARY KEY REFERENCES accounts (id),
  revision INTEGER NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS messages (
  sequence INTEGER PRIMARY KEY AUTOINCREMENT,
  id TEXT NOT NULL UNIQUE,
  conversationId TEXT NOT NULL REFERENCES conversations (id),
  prevSequence INTEGER,
  senderId TEXT REFERENCES accounts (id),  -- null: written by the server
  senderDeviceId TEXT,
  clientMessageId TEXT NOT NULL,
  contentKind TEXT NOT NULL,
  cryptoFormat TEXT NOT NULL,
  keyVersion INTEGER,
  messageHeader TEXT,                      -- JSON
  ciphertext TEXT,
  systemNoticePayload TEXT,                -- JSON
  replyToMessageId TEXT,
  forwardedFromSenderId TEXT,
  threadId TEXT,
  viaBotUserId TEXT,
  viaBotKind TEXT,
  groupStateVersionSnapshot INTEGER,
  createdAt TEXT NOT NULL,
  editedAt TEXT,
  deletedAt TEXT,
  expiresAt TEXT,
  feedAt TEXT,                             -- when a group's message was shared to the feed
  feedToContacts INTEGER,                  -- of posts: visible to the author's contacts
  feedSpaceIds TEXT,                       -- JSON list of spaces whose members also see it; null = not a post
  discussionConversationId TEXT,
  changeNumber INTEGER,                    -- the chat's changeNumber at the last change to this message
  UNIQUE (conversationId, senderId, clientMessageId)
);
CREATE INDEX IF NOT EXISTS messages_chat ON messages (conversationId, sequence);
CREATE INDEX IF NOT EXISTS messages_changes ON messages (conversationId, changeNumber)
  WHERE changeNumber IS NOT NULL;
CREATE INDEX IF NOT EXISTS messages_feed ON messages (conversationId, sequence) WHERE feedAt IS NOT NULL;
CREATE INDEX IF NOT EXISTS messages_posts ON messages (sequence) WHERE feedSpaceIds IS NOT NULL;
CREATE INDEX IF NOT EXISTS messages_expiry ON messages (expiresAt) WHERE expiresAt IS NOT NULL AND deletedAt IS NULL;

CREATE TABLE IF NOT EXISTS feed_preferences (
  userId TEXT PRIMARY KEY REFERENCES accounts (id),
  hiddenKinds TEXT NOT NULL DEFAULT '[]',  -- JSON lists
  mutedConversationIds TEXT NOT NULL DEFAULT '[]'
) WITHOUT ROWID;

-- Chats whose messages up to "upTo" still have to get a new expiry time. The newest ones are updated first.
CREATE TABLE IF NOT EXISTS expiry_changes (
  conversationId TEXT PRIMARY KEY REFERENCES conversations (id),
  seconds INTEGER,                         -- null = they no longer expire
  upTo INTEGER NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS message_reactions (
  number INTEGER PRIMARY KEY AUTOINCREMENT,
  messageId TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
  conversationId TEXT NOT NULL,
  userId TEXT NOT NULL REFERENCES accounts (id),
  attachmentId TEXT NOT NULL,              -- '' = the whole message; otherwise a file's id or a poll key
  emoji TEXT NOT NULL,
  unseenBy TEXT,                           -- the message's author, until they have seen it
  UNIQUE (messageId, userId, attachmentId)
);
CREATE INDEX IF NOT EXISTS message_reactions_unseen ON message_reactions (unseenBy, conversationId)
  WHERE unseenBy IS NOT NULL;
CREATE TABLE IF NOT EXISTS pinned_messages (
  number INTEGER PRIMARY KEY AUTOINCREMENT,
  conversationId TEXT NOT NULL REFERENCES conversations (id),
  messageId TEXT NOT NULL UNIQUE REFERENCES messages (id) ON DELETE CASCADE,
  pinnedBy TEXT NOT NULL REFERENCES accounts (id),
  pinnedAt TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS pinned_messages_chat ON pinned_messages (conversationId);

CREATE TABLE IF NOT EXISTS join_requests (
  number INTEGER PRIMARY KEY AUTOINCREMENT,
  conversationId TEXT NOT NULL REFERENCES conversations (id),
  userId TEXT NOT NULL REFERENCES accounts (id),
  UNIQUE (conversationId, userId)
);
CREATE TABLE IF NOT EXISTS topics (
  id TEXT PRIMARY KEY,
  conversationId TEXT NOT NULL REFERENCES conversations (id),
  titleCiphertext TEXT NOT NULL,
  iconEmoji TEXT,
  createdBy TEXT NOT NULL REFERENCES accounts (id),
  closedAt TEXT,
  createdAt TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS topics_chat ON topics (conversationId, createdAt);
`;
