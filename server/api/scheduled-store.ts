/**
 * Messages that are posted later: at a certain time, repeatedly, or when the other user comes online. A
 * posted one keeps its row for a while, so that a client whose response got lost does not schedule it again.
 */
import { randomUUID } from 'node:crypto';
import type { CryptoFormat } from '../../src/model/types/messages';
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail, HttpError } from '../core/errors.ts';
import { onlineUserIds } from '../core/presence.ts';
import { notifyBots } from './bots-dispatch.ts';
import { type ChatAccess, findChatAccess } from './chat-access.ts';
import { type Chat, getPartnerId, isGroup } from './chats.ts';
import type { StoredMessage } from './messages-envelopes.ts';
import { assertCanWrite } from './messages-rights.ts';
import { openDiscussion, storeMessage } from './messages-store.ts';
import { getNextTime, type Repeat } from './scheduled-times.ts';

export const SCHEDULED_TABLES = `
CREATE TABLE IF NOT EXISTS scheduled_messages (
  id TEXT PRIMARY KEY,
  conversationId TEXT NOT NULL REFERENCES conversations (id),
  senderId TEXT NOT NULL REFERENCES accounts (id),
  senderDeviceId TEXT,
  clientMessageId TEXT NOT NULL,
  cryptoFormat TEXT NOT NULL,
  keyVersion INTEGER,
  messageHeader TEXT,                      -- JSON
  ciphertext TEXT NOT NULL,
  replyToMessageId TEXT,
  threadId TEXT,
  enableDiscussion INTEGER NOT NULL,
  trigger TEXT NOT NULL,                   -- AT_TIME, WHEN_ONLINE
  firstAt TEXT,                            -- as sent by the client, in its time zone; repetitions count from here
  scheduledAt TEXT,                        -- the next posting
  repeatEvery INTEGER,
  repeatUnit TEXT,
  repeatCount INTEGER,
  repeatUntil TEXT,
  sentCount INTEGER NOT NULL DEFAULT 0,
  failureReason TEXT,
  createdAt TEXT NOT NULL,
  endedAt TEXT,                            -- posted for the last time
  UNIQUE (conversationId, senderId, clientMessageId)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS scheduled_messages_sender ON scheduled_messages (senderId);
CREATE INDEX IF NOT EXISTS scheduled_messages_due ON scheduled_messages (trigger, scheduledAt)
  WHERE endedAt IS NULL AND failureReason IS NULL;
`;

export interface Scheduled extends Repeat {
  id: string;
  conversationId: string;
  senderId: string;
  senderDeviceId: string | null;
  clientMessageId: string;
  cryptoFormat: CryptoFormat;
  keyVersion: number | null;
  messageHeader: string | null;
  ciphertext: string;
  replyToMessageId: string | null;
  threadId: string | null;
  enableDiscussion: 0 | 1;
  trigger: 'AT_TIME' | 'WHEN_ONLINE';
  firstAt: string | null;
  scheduledAt: string | null;
  sentCount: number;
  failureReason: string | null;
  createdAt: string;
  endedAt: string | null;
}

const WEEK_MS = 7 * 24 * 60 * 60_000;

export function requireScheduled(core: Core, conversationId: string, senderId: string, id: string) {
  const scheduled = core.db.one<Scheduled>(
    'SELECT * FROM scheduled_messages WHERE id = ? AND conversationId = ? AND senderId = ? AND endedAt IS NULL',
    id,
    conversationId,
    senderId,
  );
  if (!scheduled) throw fail(404, 'already posted or deleted');
  return scheduled;
}

export function updateScheduled(core: Core, { id }: Pick<Scheduled, 'id'>, changes: Partial<Scheduled>) {
  const names = Object.keys(changes) as (keyof Scheduled)[];
  return core.db.one<Scheduled>(
    `UPDATE scheduled_messages SET ${names.map((name) => `${name} = ?`).join(', ')} WHERE id = ? RETURNING *`,
    ...names.map((name) => changes[name]),
    id,
  )!;
}

export function describeScheduled(scheduled: Scheduled) {
  const {
    clientMessageId: _id,
    keyVersion: _version,
    firstAt: _firstAt,
    endedAt: _endedAt,
    ...record
  } = scheduled;
  return {
    ...record,
    messageHeader: scheduled.messageHeader && JSON.parse(scheduled.messageHeader),
    enableDiscussion: scheduled.enableDiscussion === 1,
  };
}

export function notifyScheduledChange(
  core: Core,
  event: 'created' | 'updated' | 'failed',
  scheduled: Scheduled,
) {
  core.events.sendToAccount(scheduled.senderId, `scheduled_message.${event}`, {
    scheduled: describeScheduled(scheduled),
  });
}

/** Returns whether this is a group or channel with comments. */
export function canHaveDiscussion(chat: Chat) {
  return isGroup(chat) && chat.discussionsEnabled === 1;
}

/** Posts the message now, with the permissions its sender has now. */
export function postScheduled(
  core: Core,
  scheduled: Scheduled,
): { chatAccess: ChatAccess; message: StoredMessage } {
  const { conversationId, senderId, sentCount } = scheduled;
  const chatAccess = findChatAccess(core, conversationId, senderId);
  if (!chatAccess || !findAccount(core, senderId)) throw fail(403, 'no longer a member');
  assertCanWrite(core, chatAccess, scheduled.threadId);
  return core.db.transaction(() => {
    const message = storeMessage(core, chatAccess.chat, {
      senderId,
      senderDeviceId: scheduled.senderDeviceId,
      clientMessageId: sentCount === 0 ? scheduled.clientMessageId : randomUUID(),
      cryptoFormat: scheduled.cryptoFormat,
      keyVersion: scheduled.keyVersion,
      messageHeader: scheduled.messageHeader,
      ciphertext: scheduled.ciphertext,
      replyToMessageId: scheduled.replyToMessageId,
      threadId: scheduled.threadId,
    });
    notifyBots(core, message);
    if (scheduled.enableDiscussion && canHaveDiscussion(chatAccess.chat)) {
      openDiscussion(core, chatAccess.chat, message, senderId);
    }
    core.events.sendToAccount(senderId, 'scheduled_message.sent', {
      conversationId,
      scheduledMessageId: scheduled.id,
      messageId: message.id,
    });
    const now = core.clock.iso();
    // A message sent early replaces its next posting.
    const after = scheduled.scheduledAt && scheduled.scheduledAt > now ? scheduled.scheduledAt : now;
    const scheduledAt = scheduled.firstAt && getNextTime(scheduled.firstAt, scheduled, sentCount + 1, after);
    const changes = { sentCount: sentCount + 1, failureReason: null };
    if (scheduledAt)
      notifyScheduledChange(core, 'updated', updateScheduled(core, scheduled, { ...changes, scheduledAt }));
    else updateScheduled(core, scheduled, { ...changes, endedAt: core.clock.iso() });
    return { chatAccess, message };
  });
}

/** Posts messages that are due, including those missed during downtime, or whose recipient is online. */
export function postDueMessages(core: Core) {
  // Selects ids only: the texts may be long, and this query runs every second.
  const due = core.db.all<Pick<Scheduled, 'id'>>(
    `SELECT id FROM scheduled_messages WHERE trigger = 'AT_TIME' AND scheduledAt <= ? AND endedAt IS NULL
        AND failureReason IS NULL ORDER BY scheduledAt, createdAt`,
    core.clock.iso(),
  );
  const waitingForOnline = core.db.all<
    Pick<Scheduled, 'id' | 'senderId' | 'createdAt'> & Pick<Chat, 'createdBy' | 'partnerId'>
  >(
    `SELECT scheduled_messages.id, senderId, scheduled_messages.createdAt, createdBy, partnerId
       FROM scheduled_messages JOIN conversations ON conversations.id = conversationId
      WHERE trigger = 'WHEN_ONLINE' AND endedAt IS NULL AND failureReason IS NULL ORDER BY scheduled_messages.createdAt`,
  );
  const online = onlineUserIds(core);
  for (const { id, senderId, createdAt, ...chat } of waitingForOnline) {
    if (online.has(getPartnerId(chat, senderId) ?? '')) due.push({ id });
    else if (createdAt <= core.clock.iso(-WEEK_MS)) markFailed(core, id, 'when_online_expired');
  }
  for (const { id } of due) {
    try {
      postScheduled(core, core.db.one<Scheduled>('SELECT * FROM scheduled_messages WHERE id = ?', id)!);
    } catch (error) {
      // Whatever is wrong with one message, the others are still posted.
      if (!(error instanceof HttpError)) console.error(error);
      markFailed(core, id, error instanceof HttpError ? error.message : 'not posted');
    }
  }
}

function markFailed(core: Core, id: string, failureReason: string) {
  notifyScheduledChange(core, 'failed', updateScheduled(core, { id }, { failureReason }));
}

/** Returns the oldest key still needed: scheduled messages keep the key version they were written with. */
export function getFirstScheduledKeyVersion(core: Core, conversationId: string) {
  return core.db.one<{ keyVersion: number | null }>(
    'SELECT min(keyVersion) AS keyVersion FROM scheduled_messages WHERE conversationId = ? AND endedAt IS NULL',
    conversationId,
  )!.keyVersion;
}

/** Deletes the scheduled messages of a user who left the chat, or all of them when the chat is deleted. */
export function deleteScheduled(core: Core, conversationId: string, senderId?: string) {
  const deleted = core.db.all<Scheduled>(
    'DELETE FROM scheduled_messages WHERE conversationId = ? AND (? IS NULL OR senderId = ?) RETURNING *',
    conversationId,
    senderId,
    senderId,
  );
  for (const scheduled of deleted) if (!scheduled.endedAt) notifyScheduledCanceled(core, scheduled);
}

export function notifyScheduledCanceled(core: Core, { id, conversationId, senderId }: Scheduled) {
  core.events.sendToAccount(senderId, 'scheduled_message.canceled', {
    conversationId,
    scheduledMessageId: id,
  });
}

export function startScheduledPosting(core: Core) {
  core.clock.every(1000, () => {
    if (core.isClosed) return;
    postDueMessages(core);
    core.db.run('DELETE FROM scheduled_messages WHERE endedAt <= ?', core.clock.iso(-WEEK_MS));
  });
}
