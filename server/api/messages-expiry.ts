/** Time-based changes: messages expire, mutes end, and history that no one can see any more is deleted. */
import type { Core } from '../core/core.ts';
import { bumpInboxRevision, type Chat, findChat } from './chats.ts';
import { DELETABLE_COLUMNS, type Deletable, deleteMessages, reserveChangeNumbers } from './messages-store.ts';

/** Maximum number of rows changed at once: requests wait meanwhile. The next batch follows after a pause. */
const BATCH_SIZE = 500;
const EXPIRY_BATCH_SIZE = 2000;
const BATCH_PAUSE_MS = 200;
/** Maximum number of messages that a new expiry time deletes immediately: each sends everyone an event. */
const MAX_IMMEDIATE_DELETIONS = 40;

export function startMessageCleanup(core: Core) {
  let nextBatch: NodeJS.Timeout | undefined;
  const sweep = () => {
    clearTimeout(nextBatch);
    if (core.isClosed) return;
    endMutes(core);
    // Each job returns whether it may need another batch.
    const jobs = [applyExpiryChange(core), expireMessages(core), deletePurgedMessages(core)];
    if (jobs.includes(true)) nextBatch = setTimeout(sweep, BATCH_PAUSE_MS).unref();
  };
  core.clock.every(1000, sweep);
}

function expireMessages(core: Core) {
  const expired = core.db.all<Deletable>(
    `SELECT ${DELETABLE_COLUMNS} FROM messages WHERE expiresAt <= ? AND deletedAt IS NULL ORDER BY expiresAt LIMIT ?`,
    core.clock.iso(),
    BATCH_SIZE,
  );
  const byChat = Map.groupBy(expired, ({ conversationId }) => conversationId);
  for (const [conversationId, messages] of byChat) {
    const chat = core.db.one<Chat>('SELECT * FROM conversations WHERE id = ?', conversationId);
    if (chat) deleteMessages(core, chat, messages, { isSilent: true });
  }
  return expired.length === BATCH_SIZE;
}

/**
 * Applies a new expiry time to earlier messages. The newest expired ones are deleted now, the rest by the
 * next sweeps.
 */
export function setHistoryExpiry(core: Core, chat: Chat, seconds: number | null) {
  core.db.run(
    'INSERT OR REPLACE INTO expiry_changes (conversationId, seconds, upTo) VALUES (?, ?, ?)',
    chat.id,
    seconds,
    chat.lastSequence ?? 0,
  );
  applyExpiryChange(core, chat.id);
  const expired = core.db.all<Deletable>(
    `SELECT ${DELETABLE_COLUMNS} FROM messages WHERE conversationId = ? AND expiresAt <= ? AND deletedAt IS NULL
        AND sequence > (SELECT upTo FROM expiry_changes WHERE conversationId = ?) ORDER BY sequence DESC LIMIT ?`,
    chat.id,
    core.clock.iso(),
    chat.id,
    MAX_IMMEDIATE_DELETIONS,
  );
  if (expired.length > 0) deleteMessages(core, chat, expired);
}

/**
 * Gives the next batch of earlier messages their new expiry time, in the given chat or in any that has some
 * left. Returns false if there are none.
 */
function applyExpiryChange(core: Core, conversationId?: string) {
  const change = core.db.one<{ conversationId: string; seconds: number | null; upTo: number }>(
    'SELECT * FROM expiry_changes WHERE ? IS NULL OR conversationId = ? LIMIT 1',
    conversationId,
    conversationId,
  );
  if (!change) return false;
  const range = core.db.one<{ first: number | null; last: number }>(
    `SELECT min(sequence) AS first, max(sequence) AS last FROM
       (SELECT sequence FROM messages WHERE conversationId = ? AND sequence <= ? ORDER BY sequence DESC LIMIT ?)`,
    change.conversationId,
    change.upTo,
    EXPIRY_BATCH_SIZE,
  );
  if (!range?.first) {
    core.db.run('DELETE FROM expiry_changes WHERE conversationId = ?', change.conversationId);
    return true;
  }
  const { first, last } = range;
  core.db.transaction(() => {
    core.db.run(
      `UPDATE messages SET expiresAt = strftime('%Y-%m-%dT%H:%M:%fZ', createdAt, '+' || ? || ' seconds'),
              changeNumber = sequence + ? WHERE conversationId = ? AND sequence BETWEEN ? AND ? AND deletedAt IS NULL`,
      change.seconds,
      reserveChangeNumbers(core, change.conversationId, first, last),
      change.conversationId,
      first,
      last,
    );
    core.db.run(
      'UPDATE expiry_changes SET upTo = ? WHERE conversationId = ?',
      first - 1,
      change.conversationId,
    );
  });
  return true;
}

function endMutes(core: Core) {
  const ended = core.db.all<{ conversationId: string; userId: string }>(
    'SELECT conversationId, userId FROM conversation_members WHERE mutedUntil <= ?',
    core.clock.iso(),
  );
  for (const { conversationId, userId } of ended) {
    core.db.run(
      'UPDATE conversation_members SET muted = 0, mutedUntil = NULL WHERE conversationId = ? AND userId = ?',
      conversationId,
      userId,
    );
    const chat = findChat(core, conversationId);
    if (chat) bumpInboxRevision(core, chat, userId);
  }
}

function deletePurgedMessages(core: Core) {
  const chat = core.db.one<{ id: string; purgeUpTo: number }>(
    'SELECT id, purgeUpTo FROM conversations WHERE purgeUpTo IS NOT NULL LIMIT 1',
  );
  if (!chat) return false;
  const { changes } = core.db.run(
    `DELETE FROM messages WHERE sequence IN
       (SELECT sequence FROM messages WHERE conversationId = ? AND sequence <= ? LIMIT ?)`,
    chat.id,
    chat.purgeUpTo,
    BATCH_SIZE,
  );
  if (changes < BATCH_SIZE) core.db.run('UPDATE conversations SET purgeUpTo = NULL WHERE id = ?', chat.id);
  return true;
}
