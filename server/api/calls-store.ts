/** Past calls: the entries in both users' logs, and the notice in their chat. */
import { callOutcomeFromEndReason } from '../../src/model/calls.ts';
import type { CallEndReason, CallRecord } from '../../src/model/types/calls';
import type { Core } from '../core/core.ts';
import { findChat, getHidingDeviceId } from './chats.ts';
import { postNotice } from './messages-store.ts';

export const CALL_TABLES = `
CREATE TABLE IF NOT EXISTS calls (
  id TEXT PRIMARY KEY,                     -- made by the caller's client
  conversationId TEXT NOT NULL REFERENCES conversations (id),
  callerId TEXT NOT NULL REFERENCES accounts (id),
  calleeId TEXT NOT NULL REFERENCES accounts (id),
  media TEXT NOT NULL,                     -- AUDIO, VIDEO
  endReason TEXT NOT NULL,
  durationSeconds INTEGER,                 -- null: never connected
  createdAt TEXT NOT NULL,
  connectedAt TEXT,
  endedAt TEXT NOT NULL
) WITHOUT ROWID;
-- What each of the two still has in his log.
CREATE TABLE IF NOT EXISTS call_log (
  userId TEXT NOT NULL REFERENCES accounts (id),
  createdAt TEXT NOT NULL,
  callId TEXT NOT NULL REFERENCES calls (id),
  PRIMARY KEY (userId, createdAt, callId)
) WITHOUT ROWID;
`;

export type StoredCall = Omit<CallRecord, 'transport' | 'status' | 'endReason' | 'endedAt'> & {
  endReason: CallEndReason;
  endedAt: string;
};

export const describeCall = (call: StoredCall): CallRecord => ({
  ...call,
  transport: 'P2P',
  status: 'ENDED',
});

export function findCall(core: Core, id: string) {
  return core.db.one<StoredCall>('SELECT * FROM calls WHERE id = ?', id);
}

/** Returns calls, newest first, without those in spaces that the device hides. */
export function listCalls(
  core: Core,
  { userId, deviceId }: { userId: string; deviceId: string | null },
  { before, limit }: { before: string | undefined; limit: number },
) {
  return core.db.all<StoredCall>(
    `SELECT calls.* FROM call_log JOIN calls ON calls.id = callId
       JOIN conversations ON conversations.id = conversationId
      WHERE userId = ? AND (? IS NULL OR call_log.createdAt < ?)
        AND spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?)
      ORDER BY call_log.createdAt DESC LIMIT ?`,
    ...[userId, before, before, getHidingDeviceId(core, deviceId), limit],
  );
}

/** Deletes one call, or all, from the user's log. The other user keeps theirs. */
export function deleteFromCallLog(core: Core, userId: string, callId?: string) {
  core.db.run('DELETE FROM call_log WHERE userId = ? AND (? IS NULL OR callId = ?)', userId, callId, callId);
}

/** `isSecret`: the callee must not learn of the call, nor see a new chat because of it. */
export function recordCall(core: Core, call: StoredCall, { isSecret = false } = {}) {
  const { id, conversationId, callerId, calleeId, media, endReason, durationSeconds } = call;
  core.db.transaction(() => {
    core.db.run(
      `INSERT INTO calls (id, conversationId, callerId, calleeId, media, endReason, durationSeconds, createdAt,
                          connectedAt, endedAt) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      ...[id, conversationId, callerId, calleeId, media, endReason, durationSeconds],
      ...[call.createdAt, call.connectedAt, call.endedAt],
    );
    for (const userId of isSecret ? [callerId] : [callerId, calleeId]) {
      core.db.run('INSERT INTO call_log VALUES (?, ?, ?)', userId, call.createdAt, id);
    }
    const chat = findChat(core, conversationId);
    if (!chat || isSecret) return;
    postNotice(core, chat, {
      type: 'CALL',
      callId: id,
      callerUserId: callerId,
      callOutcome: callOutcomeFromEndReason(endReason) ?? undefined,
      callMedia: media,
      callDurationSeconds: durationSeconds,
    });
  });
}
