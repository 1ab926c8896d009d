import { findImageAt } from '@/features/media/find-image-at';
import type { MessageRow } from '@/model/types/timeline';
import type { ChatView } from '../chat-view';
import { getSelectedTextInMessage } from '../text/selected-text';

/** Invitations can only be answered; no other action applies to them. */
export const isInvitation = (row: MessageRow) => row.systemNoticeType === 'SPACE_JOIN_REQUEST';

/** Unsent messages have a menu too: they can still be edited or cancelled. */
export function openMessageMenu(
  view: ChatView,
  row: MessageRow,
  position: { pageX: number; pageY: number } | null,
) {
  if (isInvitation(row)) return;
  const isUnsent = row.isOwn && row.sendStatus !== 'delivered';
  if (!row.messageId && !isUnsent) return;
  view.store.setState({
    errorLine: null,
    menu: {
      row,
      pageX: position?.pageX ?? null,
      pageY: position?.pageY ?? null,
      selectedText: getSelectedTextInMessage(row),
      imageId: position && findImageAt(position),
    },
  });
}

export function closeMessageMenu(view: ChatView) {
  view.store.setState({ menu: null });
}
