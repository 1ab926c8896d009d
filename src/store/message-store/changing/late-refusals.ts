import { getMessage } from '@/api/messages-api';
import { inChangeOrder } from '@/messaging/pending-operations';
import type { PendingOperation } from '@/storage/types';
import { applyMessageChanges } from '../arriving/change-feed';
import { takePage } from '../arriving/pages-under-way';
import { resetPreviewToLatestLocal } from '../previews';

/**
 * A change that waited was shown as done, and nobody remembers how the message was before: the server tells. What the user
 * has done to it since stays.
 */
export async function showAsRefused({
  conversationId,
  targetId: messageId,
}: PendingOperation): Promise<void> {
  if (!messageId) return; // a chat's settings come with the list
  await inChangeOrder(messageId, () =>
    takePage(conversationId, async () => {
      await applyMessageChanges(conversationId, [await getMessage(conversationId, messageId)]);
    }),
  );
  await resetPreviewToLatestLocal(conversationId);
}
