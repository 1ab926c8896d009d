import { openForward } from '@/features/navigation/open-forward';
import { forwardItemsOf } from '@/model/forward-item';
import type { MessageRow } from '@/model/types/timeline';
import type { ChatView } from '../chat-view';
import { closeMessageMenu } from './open-menu';

export function forwardMessage(view: ChatView, row: MessageRow) {
  closeMessageMenu(view);
  openForward(forwardItemsOf([row]));
}

/** Forwards the selected messages. If only some images of a message are selected, forwards just these. */
export function forwardSelection(view: ChatView, rows: MessageRow[]) {
  const { selectedImages = {} } = view.store.getState();
  const selectedParts = rows.map((row) => {
    const ids = selectedImages[row.messageId ?? ''];
    const attachments = row.attachments.filter(({ attachmentId }) => ids?.includes(attachmentId));
    return ids ? { ...row, attachments } : row;
  });
  openForward(forwardItemsOf(selectedParts));
}
