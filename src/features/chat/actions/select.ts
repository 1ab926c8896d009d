import type { MessageRow } from '@/model/types/timeline';
import { hapticLongPress } from '@/ui/haptics';
import type { ChatView } from '../contract';
import { closeMessageMenu, isInvitation } from './open-menu';

export function enterSelection(view: ChatView, row: MessageRow) {
  if (!row.messageId || isInvitation(row)) return;
  hapticLongPress();
  view.timeline?.countBelowAsSeen();
  closeMessageMenu(view);
  view.store.setState({ selectedIds: new Set([row.messageId]) });
}

/** Without a last message selection mode ends. */
export function toggleSelected(view: ChatView, row: MessageRow) {
  const { messageId } = row;
  if (!messageId || isInvitation(row)) return;
  view.store.setState(({ selectedIds }) => {
    const ids = new Set(selectedIds);
    if (!ids.delete(messageId)) ids.add(messageId);
    return { selectedIds: ids.size > 0 ? ids : null };
  });
}
