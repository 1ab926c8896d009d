import { onServerEvent } from '@/session/server-events';
import { deletedAmong, onLocalMessagesChanged } from '@/storage/messages';
import { stopAll } from '@/tools/listeners';

/**
 * For what shows messages of a chat outside its timeline: tells which of them nobody shall see any more, now and until the
 * answer is called. They were deleted by anybody, hidden here or cleared with their chat, or their time is over.
 */
export function onMessagesGone(
  conversationId: string,
  shownIds: () => readonly string[],
  drop: (goneIds: ReadonlySet<string>) => void,
): () => void {
  let isOver = false;
  const dropAny = (goneIds: ReadonlySet<string>) => {
    if (goneIds.size > 0 && !isOver) drop(goneIds);
  };
  const look = () => {
    deletedAmong([...shownIds()]).then(dropAny, () => {}); // the next change looks again
  };
  look();
  return stopAll(
    // The device need not keep what it shows.
    onServerEvent('message.deleted', ({ messageId }) =>
      dropAny(new Set(shownIds().filter((id) => id === messageId))),
    ),
    onLocalMessagesChanged((change) => {
      if (change.conversationIds?.includes(conversationId)) {
        if (change.areCleared) dropAny(new Set(shownIds()));
        else look();
      } else if (shownIds().some((id) => change.messageIds?.includes(id))) look();
    }),
    () => {
      isOver = true;
    },
  );
}
