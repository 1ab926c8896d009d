import { onServerEvent } from '@/session/server-events';
import { findDeletedMessages, onLocalMessagesChanged } from '@/storage/messages';
import { combineCleanups } from '@/tools/listeners';

/**
 * For views that show messages of a chat outside its timeline. Reports which of them must disappear, now and
 * until the returned function is called: messages deleted by anyone, hidden on this device, cleared with
 * their chat, or expired.
 */
export function onMessagesRemoved(
  conversationId: string,
  shownIds: () => readonly string[],
  drop: (goneIds: ReadonlySet<string>) => void,
): () => void {
  let isOver = false;
  const dropAny = (goneIds: ReadonlySet<string>) => {
    if (goneIds.size > 0 && !isOver) drop(goneIds);
  };
  const look = () => {
    findDeletedMessages([...shownIds()]).then(dropAny, () => {}); // the next change tries again
  };
  look();
  return combineCleanups(
    // The displayed messages may not be stored on the device.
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
