import type { MessageRow } from '@/messaging/types';
import type { ChatView } from '../contract';
import { selectedTextInMessage } from './selected-text';

/** Own messages on their way have a menu too: they can still be changed or pulled back. */
export function openMessageMenu(
  view: ChatView,
  row: MessageRow,
  place: { pageX: number; pageY: number } | null,
) {
  if (!row.messageId && !(row.isOwn && row.sendStatus !== 'delivered')) return;
  view.timeline?.countBelowAsSeen();
  view.store.setState({
    errorLine: null,
    menu: {
      row,
      pageX: place?.pageX ?? null,
      pageY: place?.pageY ?? null,
      selectedText: selectedTextInMessage(row),
    },
  });
}

export function closeMessageMenu(view: ChatView) {
  view.store.setState({ menu: null });
}
