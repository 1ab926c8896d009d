import { flushPendingOperations } from '@/messaging/pending-operations';
import { tellReadMarks } from '@/messaging/read-marks';
import { getAccountDb, takeOverClosedTabs } from '@/storage/local-db';
import { listAllUnsentPendingOutgoing } from '@/storage/messages';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { resumeFileEdits } from './file-edits';
import { sendPending } from './outbox';
import { startLostUploads } from './send';
import { messageState } from './state';
import { showStoredTail } from './stored-tail';
import { timelineOf } from './timelines';

/** Sends what tabs that are gone have left, with their files. `again` is called when there may be more. */
export async function sendForClosedTabs(again: () => void): Promise<void> {
  const hasTakenOver = await takeOverClosedTabs(again);
  await useAttachmentTransferStore.getState().hydrate({ again: hasTakenOver });
  const unsent = await listAllUnsentPendingOutgoing(getAccountDb());
  startLostUploads(unsent);
  if (!hasTakenOver) return;
  void flushPendingOperations();
  void tellReadMarks();
  for (const conversationId of new Set(unsent.map((record) => record.conversationId))) {
    void sendPending(conversationId);
  }
  await Promise.all([showThem(), resumeFileEdits()]);
}

async function showThem() {
  const { activeConversationId } = messageState.getState();
  const timeline = activeConversationId && timelineOf(activeConversationId);
  if (!timeline || timeline.isLoadingInitial || timeline.unreadAnchorPending) return;
  await showStoredTail(activeConversationId);
}
