import { writeBatch } from '../db-queues';
import type { LocalMessageRecord, MessageView } from '../types';
import { notifyLocalMessagesChanged } from './changes';
import { updateStep } from './records';
import { createViewSteps } from './views';

/** The new content of a message, as received and as displayed. */
export interface Rewrite {
  changes: Pick<LocalMessageRecord, 'ciphertext'> &
    Partial<Pick<LocalMessageRecord, 'editedAt' | 'deletedAt'>>;
  view: MessageView;
}

/** Writes message and text in one transaction, so that an edited message is never read with its old text. */
export async function rewriteMessages(rewrites: Rewrite[]): Promise<void> {
  if (rewrites.length === 0) return;
  await writeBatch([
    ...rewrites.map(({ changes, view }) => updateStep(view.messageId, changes)),
    ...createViewSteps(rewrites.map(({ view }) => view)),
  ]);
  notifyLocalMessagesChanged({ messageIds: rewrites.map(({ view }) => view.messageId) });
}
