/** What time does to chats: messages expire, mutes end, history that nobody sees any more is removed. */
import type { Core } from '../core/core.ts';
import { type Chat, findChat, raiseInbox } from './chats.ts';
import type { StoredMessage } from './messages-envelopes.ts';
import { deleteMessages } from './messages-store.ts';

/** So many rows at a time keep every request quick. */
const LOT = 500;

export function startSweeping(core: Core) {
  core.clock.every(1000, () => {
    if (core.isClosed) return;
    expireMessages(core);
    endMutes(core);
    removePurged(core);
  });
}

function expireMessages(core: Core) {
  const expired = core.db.all<StoredMessage>(
    'SELECT * FROM messages WHERE expiresAt <= ? AND deletedAt IS NULL ORDER BY expiresAt LIMIT ?',
    core.clock.iso(),
    LOT,
  );
  const byChat = Map.groupBy(expired, ({ conversationId }) => conversationId);
  for (const [conversationId, messages] of byChat) {
    const chat = core.db.one<Chat>('SELECT * FROM conversations WHERE id = ?', conversationId);
    if (chat) deleteMessages(core, chat, messages, { isSilent: true });
  }
}

/**
 * A new expiry time for what was written before. What is past it goes at once: the newest with an event each,
 * a long rest with the next sweeps.
 */
export function setHistoryExpiry(core: Core, chat: Chat, seconds: number | null) {
  const range = core.db.one<{ first: number | null; last: number }>(
    'SELECT min(sequence) AS first, max(sequence) AS last FROM messages WHERE conversationId = ?',
    chat.id,
  );
  if (!range?.first) return;
  const { changeNumber } = findChat(core, chat.id)!;
  core.db.run(
    `UPDATE messages SET expiresAt = strftime('%Y-%m-%dT%H:%M:%fZ', createdAt, '+' || ? || ' seconds'),
            changeNumber = ? + sequence WHERE conversationId = ? AND deletedAt IS NULL`,
    seconds,
    changeNumber + 1 - range.first,
    chat.id,
  );
  core.db.run(
    'UPDATE conversations SET changeNumber = ? WHERE id = ?',
    changeNumber + 1 + range.last - range.first,
    chat.id,
  );
  const expired = core.db.all<StoredMessage>(
    `SELECT * FROM messages WHERE conversationId = ? AND expiresAt <= ? AND deletedAt IS NULL
      ORDER BY sequence DESC LIMIT ?`,
    chat.id,
    core.clock.iso(),
    LOT,
  );
  if (expired.length > 0) deleteMessages(core, chat, expired);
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
    if (chat) raiseInbox(core, chat, userId);
  }
}

function removePurged(core: Core) {
  const chat = core.db.one<{ id: string; purgeUpTo: number }>(
    'SELECT id, purgeUpTo FROM conversations WHERE purgeUpTo IS NOT NULL LIMIT 1',
  );
  if (!chat) return;
  const { changes } = core.db.run(
    `DELETE FROM messages WHERE sequence IN
       (SELECT sequence FROM messages WHERE conversationId = ? AND sequence <= ? LIMIT ?)`,
    chat.id,
    chat.purgeUpTo,
    LOT,
  );
  if (changes < LOT) core.db.run('UPDATE conversations SET purgeUpTo = NULL WHERE id = ?', chat.id);
}
