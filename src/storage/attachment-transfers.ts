import type { RecordOf } from './field-types';
import { TRANSFER_FIELDS } from './fields';
import { getAccountDb, getLocalDb } from './local-db';
import { createRowWriter } from './rows';

export interface AttachmentTransfer extends RecordOf<typeof TRANSFER_FIELDS> {}
export type TransferStatus = AttachmentTransfer['status'];

const createTransferSteps = createRowWriter('local_attachment_transfers', TRANSFER_FIELDS);

export async function upsertAttachmentTransfer(transfer: AttachmentTransfer): Promise<void> {
  const db = await getAccountDb();
  for (const step of createTransferSteps([transfer])) await db.run(...step);
}

export async function readAttachmentTransfer(id: string): Promise<AttachmentTransfer | null> {
  const db = await getAccountDb();
  return db.getFirst<AttachmentTransfer>('SELECT * FROM local_attachment_transfers WHERE id = ?', [id]);
}

/**
 * Lists transfers, oldest first. A finished upload stays active until its message is sent, which may still
 * wait for other files.
 */
export async function listActiveAttachmentTransfers(): Promise<AttachmentTransfer[]> {
  const db = await getAccountDb();
  return db.getAll<AttachmentTransfer>(
    `SELECT * FROM local_attachment_transfers
      WHERE status <> 'completed' OR direction = 'upload' ORDER BY createdAt`,
  );
}

/**
 * Returns the attachments that this account has downloaded or started to download. Behind the decoy PIN, they
 * are not listed.
 */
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
