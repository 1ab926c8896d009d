import { pictureAt } from '@/features/media/pressed-picture';
import type { MessageRow } from '@/model/types/timeline';
import type { ChatView } from '../contract';
import { selectedTextInMessage } from '../text/selected-text';

/** An invitation is answered, and nothing else can be done with it. */
export const isInvitation = (row: MessageRow) => row.systemNoticeType === 'SPACE_JOIN_REQUEST';

/** Own messages on their way have a menu too: they can still be changed or pulled back. */
export function openMessageMenu(
  view: ChatView,
  row: MessageRow,
  place: { pageX: number; pageY: number } | null,
) {
  if (isInvitation(row)) return;
  if (!row.messageId && !(row.isOwn && row.sendStatus !== 'delivered')) return;
  view.store.setState({
    errorLine: null,
    menu: {
      row,
      pageX: place?.pageX ?? null,
      pageY: place?.pageY ?? null,
      selectedText: selectedTextInMessage(row),
      pictureId: place && pictureAt(place),
    },
  });
}

export function closeMessageMenu(view: ChatView) {
  view.store.setState({ menu: null });
}
