import { writeBatch } from '../db-queues';
import type { LocalMessageRecord, MessageView } from '../types';
import { notifyLocalMessagesChanged } from './changes';
import { updateStep } from './records';
import { viewSteps } from './views';

/** What a message says now, as it was received and as it reads. */
export interface Rewrite {
  changes: Pick<LocalMessageRecord, 'ciphertext'> &
    Partial<Pick<LocalMessageRecord, 'editedAt' | 'deletedAt'>>;
  view: MessageView;
}

/** Nobody finds the new state of a message with its old words. */
export async function rewriteMessages(rewrites: Rewrite[]): Promise<void> {
  if (rewrites.length === 0) return;
  await writeBatch([
    ...rewrites.map(({ changes, view }) => updateStep(view.messageId, changes)),
    ...viewSteps(rewrites.map(({ view }) => view)),
  ]);
  notifyLocalMessagesChanged({ messageIds: rewrites.map(({ view }) => view.messageId) });
}
