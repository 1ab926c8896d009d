/**
 * Stored files: the chat each belongs to, and which of its bytes have arrived. A copy for another chat is a
 * separate row that shares the bytes; they are deleted with the last row.
 */
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { readMessageStub } from '../demo/stub-text.ts';
import type { StoredMessage } from './messages-envelopes.ts';

export const ATTACHMENT_TABLES = `
CREATE TABLE IF NOT EXISTS attachments (
  id TEXT PRIMARY KEY,
  fileId TEXT NOT NULL,                    -- name of the file with the bytes
  conversationId TEXT NOT NULL REFERENCES conversations (id),
  uploaderId TEXT NOT NULL REFERENCES accounts (id),
  size INTEGER NOT NULL,
  partSize INTEGER,                        -- null: sent in one piece
  status TEXT NOT NULL,                    -- OPEN, COMPLETED, ABORTED
  held TEXT NOT NULL,                      -- received ranges, a JSON list
  transcript TEXT,                         -- encrypted with the file's key
  createdAt TEXT NOT NULL,
  postId TEXT                              -- feed post whose readers may download this file
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS attachments_file ON attachments (fileId);
CREATE INDEX IF NOT EXISTS attachments_chat ON attachments (conversationId);
`;

export interface Attachment {
  id: string;
  fileId: string;
  conversationId: string;
  uploaderId: string;
  size: number;
  partSize: number | null;
  status: 'OPEN' | 'COMPLETED' | 'ABORTED';
  held: string;
  transcript: string | null;
  createdAt: string;
  postId: string | null;
}

/** Includes the first position, excludes the second. */
export type Range = [from: number, to: number];

const MAX_UPLOAD_AGE_MS = 7 * 24 * 60 * 60_000;
const CLEANUP_INTERVAL_MS = 60 * 60_000;
const ATTACHMENT_IDS_PATTERN = /[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/g;

export function findAttachment(core: Core, id: string) {
  return core.db.one<Attachment>('SELECT * FROM attachments WHERE id = ?', id);
}

export function insertAttachment(core: Core, attachment: Attachment) {
  const names = Object.keys(attachment) as (keyof Attachment)[];
  core.db.run(
    `INSERT INTO attachments (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`,
    ...names.map((name) => attachment[name]),
  );
}

/** Links a post to the files that its text mentions. Its readers may access only these files of the feed. */
export function linkPostAttachments(core: Core, { id, conversationId, ciphertext }: StoredMessage) {
  const text = ciphertext && readMessageStub(conversationId, ciphertext);
  const ids = text ? text.match(ATTACHMENT_IDS_PATTERN) : null;
  core.db.run(
    'UPDATE attachments SET postId = NULL WHERE conversationId = ? AND postId = ?',
    conversationId,
    id,
  );
  core.db.run(
    'UPDATE attachments SET postId = ? WHERE conversationId = ? AND id IN (SELECT value FROM json_each(?))',
    id,
    conversationId,
    JSON.stringify(ids ?? []),
  );
}

export async function removeAttachment(core: Core, { id, fileId }: Attachment) {
  core.db.run('DELETE FROM attachments WHERE id = ?', id);
  if (!core.db.one('SELECT 1 FROM attachments WHERE fileId = ?', fileId)) await core.files.remove(fileId);
}

/** Returns sorted ranges that neither overlap nor touch. */
export function getReceivedRanges({ held }: Attachment): Range[] {
  return JSON.parse(held);
}

export function isRangeReceived(attachment: Attachment, [from, to]: Range) {
  return from === to || getReceivedRanges(attachment).some(([start, end]) => start <= from && to <= end);
}

/** Records that these bytes have arrived. */
export function addReceivedRange(core: Core, id: string, range: Range) {
  updateReceivedRanges(core, id, (ranges) => {
    const merged: Range[] = [];
    for (const [from, to] of [...subtractRange(ranges, range), range].sort((a, b) => a[0] - b[0])) {
      const last = merged.at(-1);
      if (last?.[1] === from) last[1] = to;
      else merged.push([from, to]);
    }
    return merged;
  });
}

/** Marks these bytes as missing because they are about to be replaced. */
export function removeReceivedRange(core: Core, id: string, range: Range) {
  updateReceivedRanges(core, id, (ranges) => subtractRange(ranges, range));
}

function updateReceivedRanges(core: Core, id: string, update: (ranges: Range[]) => Range[]) {
  const attachment = findAttachment(core, id);
  if (attachment?.status !== 'OPEN') throw fail(409, 'this upload is closed');
  const held = JSON.stringify(update(getReceivedRanges(attachment)));
  core.db.run('UPDATE attachments SET held = ? WHERE id = ?', held, id);
}

function subtractRange(ranges: Range[], [from, to]: Range) {
  return ranges
    .flatMap(([start, end]): Range[] => [
      [start, Math.min(end, from)],
      [Math.max(start, to), end],
    ])
    .filter(([start, end]) => start < end);
}

/** Regularly deletes unfinished uploads and the files of deleted chats. */
export function startAttachmentCleanup(core: Core) {
  core.clock.every(CLEANUP_INTERVAL_MS, () => {
    if (core.isClosed) return;
    const obsolete = core.db.all<Attachment>(
      `SELECT * FROM attachments WHERE (status <> 'COMPLETED' AND createdAt <= ?)
          OR conversationId IN (SELECT id FROM conversations WHERE deletedAt IS NOT NULL)`,
      core.clock.iso(-MAX_UPLOAD_AGE_MS),
    );
    for (const attachment of obsolete) removeAttachment(core, attachment).catch(console.error);
  });
}

/** Flips one bit of the stored bytes, to test how clients handle a damaged file. */
export async function corruptAttachment(core: Core, id: string, offset: number) {
  const attachment = findAttachment(core, id);
  if (!attachment || offset >= attachment.size) throw fail(404, 'no such byte');
  const file = await core.files.open(attachment.fileId);
  try {
    const byte = Buffer.alloc(1);
    await file.read(byte, 0, 1, offset);
    byte[0]! ^= 1;
    await file.write(byte, 0, 1, offset);
  } finally {
    await file.close();
  }
}
