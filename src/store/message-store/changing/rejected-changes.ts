import { getMessage } from '@/api/messages-api';
import { runInChangeOrder } from '@/messaging/pending-operations';
import type { PendingOperation } from '@/storage/types';
import { applyMessageChanges } from '../arriving/change-feed';
import { loadPage } from '../arriving/pages-in-flight';
import { resetPreviewToLatestLocal } from '../previews';

/**
 * Shows the server's version of a message once its change in flight is done: one that was refused had already
 * been shown, and the earlier state is no longer known here. The user's later changes are kept.
 */
export async function showServerVersion({
  conversationId,
  targetId: messageId,
}: PendingOperation): Promise<void> {
  if (!messageId) return; // a chat's settings arrive with the list
  await runInChangeOrder(messageId, () =>
    loadPage(conversationId, async () => {
      await applyMessageChanges(conversationId, [await getMessage(conversationId, messageId)]);
    }),
  );
  await resetPreviewToLatestLocal(conversationId);
}
