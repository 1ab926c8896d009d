import { getAccountDb, getLocalDb } from './local-db';
import { insertRows, takeIncoming } from './rows';

export type TransferStatus = 'in_progress' | 'completed' | 'failed' | 'paused' | 'cancelled';

/** One upload or download of a file. */
export interface AttachmentTransfer {
  /** Uploads: chosen by the caller. Downloads: the id of the attachment. */
  id: string;
  direction: 'upload' | 'download';
  status: TransferStatus;
  /** Uploads: the chat the file is for. */
  conversationId: string;
  attachmentId: string | null;
  /** Uploads: the file itself. */
  localUri: string | null;
  /** The file's own key. */
  keyB64: string | null;
  name: string;
  mime: string;
  kind: 'image' | 'video' | 'video_note' | 'audio' | 'file';
  width: number | null;
  height: number | null;
  /** Sealed. */
  totalBytes: number | null;
  completedBytes: number;
  plainSize: number | null;
  errorMessage: string | null;
  createdAt: string;
  updatedAt: string;
}

const COLUMNS = [
  'id',
  'direction',
  'status',
  'conversationId',
  'attachmentId',
  'localUri',
  'keyB64',
  'name',
  'mime',
  'kind',
  'width',
  'height',
  'totalBytes',
  'completedBytes',
  'plainSize',
  'errorMessage',
  'createdAt',
  'updatedAt',
] as const satisfies (keyof AttachmentTransfer)[];

/** What a transfer was begun with stays as it was written first. */
const CHANGING = [
  'status',
  'attachmentId',
  'localUri',
  'keyB64',
  'totalBytes',
  'completedBytes',
  'plainSize',
  'errorMessage',
  'updatedAt',
] as const satisfies (keyof AttachmentTransfer)[];

export async function upsertAttachmentTransfer(transfer: AttachmentTransfer): Promise<void> {
  await insertRows(
    await getAccountDb(),
    'local_attachment_transfers',
    COLUMNS,
    [COLUMNS.map((column) => transfer[column])],
    `ON CONFLICT(id) DO UPDATE SET ${takeIncoming(CHANGING)}`,
  );
}

export async function readAttachmentTransfer(id: string): Promise<AttachmentTransfer | null> {
  const db = await getAccountDb();
  return db.getFirst<AttachmentTransfer>('SELECT * FROM local_attachment_transfers WHERE id = ?', [id]);
}

/** Oldest first. An upload that has ended goes with its message, which may still wait for other files. */
export async function listActiveAttachmentTransfers(): Promise<AttachmentTransfer[]> {
  const db = await getAccountDb();
  return db.getAll<AttachmentTransfer>(
    `SELECT * FROM local_attachment_transfers
      WHERE status <> 'completed' OR direction = 'upload' ORDER BY createdAt`,
  );
}

/** What this account has fetched, or has begun to fetch. */
export async function listDownloadedAttachmentIds(): Promise<Set<string>> {
  const db = await getLocalDb();
  const rows = await db.getAll<{ id: string }>(
    `SELECT id FROM local_attachment_transfers WHERE direction = 'download'`,
  );
  return new Set(rows.map(({ id }) => id));
}

export async function deleteAttachmentTransfer(id: string): Promise<void> {
  const db = await getAccountDb();
  await db.run('DELETE FROM local_attachment_transfers WHERE id = ?', [id]);
}
