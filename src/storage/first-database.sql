-- The original database schema with a few rows. Never change this file: every later version must be able to open it.

CREATE TABLE local_conversations (conversationId TEXT PRIMARY KEY NOT NULL, type TEXT NOT NULL, title TEXT,
  titleCiphertext TEXT, metadataCryptoFormat TEXT, metadataVersion INTEGER, titleUpdatedAt TEXT,
  decryptedTitle TEXT, decryptedTitleVersion INTEGER, spaceId TEXT, unreadCount INTEGER NOT NULL DEFAULT 0,
  hasUnreadMention INTEGER NOT NULL DEFAULT 0, hasUnreadReaction INTEGER NOT NULL DEFAULT 0, muted INTEGER
  NOT NULL DEFAULT 0, pinned INTEGER NOT NULL DEFAULT 0, participantId TEXT, participantDisplayName TEXT,
  participantUsername TEXT, participantEmail TEXT, participantAvatar TEXT, participantIsOnline INTEGER,
  participantLastSeenAt TEXT, avatarRef TEXT, createdBy TEXT NOT NULL, createdAt TEXT NOT NULL, updatedAt
  TEXT NOT NULL, groupStateVersion INTEGER, memberCount INTEGER, myRole TEXT, lastMessageAt TEXT,
  lastMessageSequence TEXT, lastPreviewText TEXT, lastPreviewStatus TEXT, lastSyncAt TEXT, archived INTEGER
  NOT NULL DEFAULT 0, secret INTEGER NOT NULL DEFAULT 0, lastMessageSenderId TEXT, lastPreviewKind TEXT,
  lastPreviewCallerId TEXT, lastPreviewCallOutcome TEXT, participantAvatarUrl TEXT, mutedUntil TEXT,
  pinnedMessagesJson TEXT, descriptionText TEXT, discussionsEnabled INTEGER, topicsMode TEXT,
  autoDeleteSeconds INTEGER, dndDays INTEGER, dndFromMinutes INTEGER, dndToMinutes INTEGER, dndTimezone
  TEXT, participantIsBot INTEGER NOT NULL DEFAULT 0, isChannel INTEGER NOT NULL DEFAULT 0, isSaved INTEGER
  NOT NULL DEFAULT 0);
CREATE TABLE local_messages (messageId TEXT PRIMARY KEY NOT NULL, conversationId TEXT NOT NULL, sequence
  TEXT NOT NULL, senderId TEXT, senderDeviceId TEXT, clientMessageId TEXT NOT NULL, contentKind TEXT NOT
  NULL, cryptoFormat TEXT NOT NULL DEFAULT 'STUB_V1', keyVersion INTEGER, messageHeader TEXT, ciphertext
  TEXT, attachmentCipherRefs TEXT, systemNoticePayload TEXT, deliveryState TEXT NOT NULL, replyToMessageId
  TEXT, forwardedFromSenderId TEXT, groupStateVersionSnapshot INTEGER, createdAt TEXT NOT NULL, editedAt
  TEXT, deletedAt TEXT, discussionConversationId TEXT, discussionCommentCount INTEGER, discussionUnreadCount
  INTEGER, threadId TEXT, prevSequence TEXT, viaBotUserId TEXT, viaBotKind TEXT, hiddenLocally INTEGER NOT
  NULL DEFAULT 0, expiresAt TEXT);
CREATE TABLE local_message_views (messageId TEXT PRIMARY KEY NOT NULL, conversationId TEXT NOT NULL,
  renderText TEXT, decodeStatus TEXT NOT NULL, decodedAt TEXT);
CREATE TABLE local_message_reactions (messageId TEXT NOT NULL, userId TEXT NOT NULL, emoji TEXT NOT NULL,
  PRIMARY KEY (messageId, userId));
CREATE TABLE local_attachment_reactions (messageId TEXT NOT NULL, userId TEXT NOT NULL, attachmentId TEXT
  NOT NULL, emoji TEXT NOT NULL, PRIMARY KEY (messageId, userId, attachmentId));
CREATE TABLE conversation_sync_state (conversationId TEXT PRIMARY KEY NOT NULL, newestSequence TEXT,
  oldestSequence TEXT, nextHistoryCursor TEXT, hasMoreHistory INTEGER NOT NULL DEFAULT 1, lastSyncedAt TEXT,
  changeRevision TEXT);
CREATE TABLE pending_outgoing_messages (localPendingId TEXT PRIMARY KEY NOT NULL, conversationId TEXT NOT
  NULL, clientMessageId TEXT NOT NULL, draftText TEXT NOT NULL, replyToMessageId TEXT, sendStatus TEXT NOT
  NULL, retryCount INTEGER NOT NULL DEFAULT 0, createdAt TEXT NOT NULL, lastErrorMessage TEXT, threadId
  TEXT, attachmentTransferId TEXT, attachmentLocalUri TEXT, attachmentName TEXT, attachmentMime TEXT,
  attachmentKind TEXT, attachmentWidth INTEGER, attachmentHeight INTEGER, attachmentsJson TEXT,
  conversationType TEXT, groupStateVersion INTEGER, peerUserId TEXT, optionsJson TEXT, contentText TEXT);
CREATE TABLE local_group_key_state (conversationId TEXT PRIMARY KEY NOT NULL, activeVersion INTEGER NOT
  NULL, status TEXT NOT NULL, updatedAt TEXT NOT NULL);
CREATE TABLE local_device_state (id INTEGER PRIMARY KEY CHECK (id = 1), deviceId TEXT, identityPublicKey
  TEXT, registeredAt TEXT, lastPrekeyUploadAt TEXT, lastPrekeyCount INTEGER);
CREATE TABLE local_session_state (conversationId TEXT PRIMARY KEY NOT NULL, peerUserId TEXT NOT NULL,
  peerDeviceId TEXT NOT NULL, establishedAt TEXT NOT NULL);
CREATE TABLE local_contact_aliases (contactUserId TEXT PRIMARY KEY NOT NULL, decryptedAlias TEXT,
  decryptedAliasVersion INTEGER NOT NULL);
CREATE TABLE local_contact_notes (contactUserId TEXT PRIMARY KEY NOT NULL, decryptedNote TEXT,
  decryptedNoteVersion INTEGER NOT NULL);
CREATE TABLE local_contact_photos (contactUserId TEXT PRIMARY KEY NOT NULL, decryptedPhoto TEXT,
  decryptedPhotoVersion INTEGER NOT NULL);
CREATE TABLE local_contact_device_photos (contactUserId TEXT PRIMARY KEY NOT NULL, photo TEXT NOT NULL);
CREATE TABLE local_contact_custom_photos (contactUserId TEXT PRIMARY KEY NOT NULL, customPhotoUri TEXT);
CREATE TABLE local_contacts (id TEXT PRIMARY KEY NOT NULL, displayName TEXT, username TEXT, email TEXT NOT
  NULL, avatar TEXT, isOnline INTEGER NOT NULL DEFAULT 0, lastSeenAt TEXT, messagingReady INTEGER NOT NULL
  DEFAULT 0, readinessReason TEXT NOT NULL DEFAULT 'READY', aliasCiphertext TEXT, aliasVersion INTEGER NOT
  NULL DEFAULT 0, noteCiphertext TEXT, noteVersion INTEGER NOT NULL DEFAULT 0, customPhotoUri TEXT,
  photoCiphertext TEXT, photoVersion INTEGER NOT NULL DEFAULT 0, avatarUrl TEXT);
CREATE TABLE local_attachment_transfers (id TEXT PRIMARY KEY NOT NULL, direction TEXT NOT NULL, status TEXT
  NOT NULL, conversationId TEXT NOT NULL, attachmentId TEXT, localUri TEXT, keyB64 TEXT, name TEXT NOT NULL,
  mime TEXT NOT NULL, kind TEXT NOT NULL, width INTEGER, height INTEGER, totalBytes INTEGER, completedBytes
  INTEGER NOT NULL DEFAULT 0, plainSize INTEGER, errorMessage TEXT, createdAt TEXT NOT NULL, updatedAt TEXT
  NOT NULL);
CREATE TABLE local_reaction_usage (emoji TEXT PRIMARY KEY NOT NULL, count INTEGER NOT NULL DEFAULT 0,
  lastUsedAt TEXT NOT NULL);
CREATE TABLE local_feed_cache (key TEXT PRIMARY KEY NOT NULL, json TEXT NOT NULL, updatedAt TEXT NOT NULL);
CREATE TABLE local_ui_state (id INTEGER PRIMARY KEY CHECK (id = 1), activeSpaceId TEXT, syncContactsEnabled
  INTEGER NOT NULL DEFAULT 1, frequentContactsHintEnabled INTEGER NOT NULL DEFAULT 1, callsSeenAt TEXT,
  birthdayReminderDismissed INTEGER NOT NULL DEFAULT 0, phoneReminderDismissed INTEGER NOT NULL DEFAULT 0,
  birthdayReminderDismissedAt TEXT, phoneReminderDismissedAt TEXT, botCards TEXT, miniAppConsents TEXT,
  linkPreviews TEXT, replyKeyboards TEXT, contactSpaces TEXT);
CREATE TABLE claimed_notification_replies (replyId TEXT PRIMARY KEY NOT NULL, claimedAt TEXT NOT NULL);
CREATE TABLE pending_operations (operationId TEXT PRIMARY KEY NOT NULL, dedupeKey TEXT NOT NULL, kind TEXT
  NOT NULL, conversationId TEXT NOT NULL, targetId TEXT, payload TEXT, createdAt TEXT NOT NULL, attemptCount
  INTEGER NOT NULL DEFAULT 0, lastErrorMessage TEXT);
CREATE TABLE local_spaces (id TEXT PRIMARY KEY NOT NULL, nameCiphertext TEXT, descriptionCiphertext TEXT,
  nameCryptoFormat TEXT, avatarRef TEXT, isLegacy INTEGER NOT NULL DEFAULT 0, myRole TEXT NOT NULL DEFAULT
  'MEMBER', memberCount INTEGER NOT NULL DEFAULT 0, groupCount INTEGER NOT NULL DEFAULT 0, createdAt TEXT
  NOT NULL, sortOrder INTEGER NOT NULL DEFAULT 0, decryptedName TEXT, muted INTEGER NOT NULL DEFAULT 0,
  mutedUntil TEXT, dndDays INTEGER, dndFromMinutes INTEGER, dndToMinutes INTEGER, dndTimezone TEXT);
CREATE TABLE local_space_member_tags (spaceId TEXT NOT NULL, userId TEXT NOT NULL, tag TEXT, PRIMARY KEY
  (spaceId, userId));
CREATE TABLE local_conversation_members (conversationId TEXT NOT NULL, userId TEXT NOT NULL, role TEXT NOT
  NULL, joinedAt TEXT NOT NULL, membershipVersion INTEGER NOT NULL, displayName TEXT, username TEXT, email
  TEXT NOT NULL, avatar TEXT, isOnline INTEGER NOT NULL DEFAULT 0, lastSeenAt TEXT, avatarUrl TEXT, tag
  TEXT, PRIMARY KEY (conversationId, userId));
CREATE TABLE local_calls (callId TEXT PRIMARY KEY NOT NULL, conversationId TEXT NOT NULL, peerUserId TEXT
  NOT NULL, peerDisplayName TEXT, peerUsername TEXT, peerAvatarUrl TEXT, isOutgoing INTEGER NOT NULL DEFAULT
  0, media TEXT NOT NULL, outcome TEXT, durationSeconds INTEGER, createdAt TEXT NOT NULL);
CREATE TABLE local_inbox_state (id INTEGER PRIMARY KEY NOT NULL, revision TEXT NOT NULL DEFAULT '0',
  hasBaseline INTEGER NOT NULL DEFAULT 0, needsFullSync INTEGER NOT NULL DEFAULT 0, lastSyncAt TEXT);
CREATE INDEX idx_local_messages_conv_seq ON local_messages (conversationId, sequence);
CREATE UNIQUE INDEX idx_local_messages_conv_client ON local_messages (conversationId, senderId,
  clientMessageId);
CREATE UNIQUE INDEX idx_pending_operations_dedupe ON pending_operations (dedupeKey);
CREATE INDEX idx_local_calls_created ON local_calls (createdAt DESC);
CREATE INDEX idx_local_messages_conv_seqint ON local_messages (conversationId, CAST(sequence AS INTEGER));
CREATE INDEX idx_local_messages_discussion ON local_messages (discussionConversationId) WHERE
  discussionConversationId IS NOT NULL;
CREATE INDEX idx_local_messages_expires ON local_messages (expiresAt) WHERE expiresAt IS NOT NULL;

INSERT INTO local_conversations (conversationId, type, participantId, participantIsOnline, unreadCount, muted,
  createdBy, createdAt, updatedAt, lastMessageSequence, pinnedMessagesJson)
  VALUES ('chat', 'direct', 'anna', 1, 2, 1, 'anna', 'created', 'updated', '10', '[]');
INSERT INTO local_messages (messageId, conversationId, sequence, senderId, clientMessageId, contentKind, ciphertext,
  deliveryState, createdAt, prevSequence, hiddenLocally)
  VALUES ('first', 'chat', '10', 'anna', 'client', 'STANDARD', 'sealed', 'SENT', 'created', '9', 1);
INSERT INTO pending_outgoing_messages (localPendingId, conversationId, clientMessageId, draftText, sendStatus,
  createdAt, attachmentTransferId, optionsJson)
  VALUES ('local-1', 'chat', '1', 'Привет', 'failed', 'created', '["upload"]', '{}');
