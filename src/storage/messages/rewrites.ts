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

/** Message and text in one transaction: nobody reads an edited message with its old text. */
export async function rewriteMessages(rewrites: Rewrite[]): Promise<void> {
  if (rewrites.length === 0) return;
  await writeBatch([
    ...rewrites.map(({ changes, view }) => updateStep(view.messageId, changes)),
    ...viewSteps(rewrites.map(({ view }) => view)),
  ]);
  notifyLocalMessagesChanged({ messageIds: rewrites.map(({ view }) => view.messageId) });
}
