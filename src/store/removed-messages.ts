import { onServerEvent } from '@/session/server-events';
import { findDeletedMessages, onLocalMessagesChanged } from '@/storage/messages';
import { combineCleanups } from '@/tools/listeners';

/**
 * Reports which of the displayed messages must disappear, now and until the returned function is called:
 * messages deleted by anyone, hidden on this device, cleared with their chat, or expired. For views that show
 * messages of a chat outside its timeline.
 */
export function onMessagesRemoved(
  conversationId: string,
  getDisplayedIds: () => readonly string[],
  onRemoved: (removedIds: ReadonlySet<string>) => void,
): () => void {
  let isStopped = false;
  const notifyRemoved = (removedIds: ReadonlySet<string>) => {
    if (removedIds.size > 0 && !isStopped) onRemoved(removedIds);
  };
  const check = () => {
    findDeletedMessages([...getDisplayedIds()]).then(notifyRemoved, () => {}); // the next change tries again
  };
  check();
  return combineCleanups(
    // The displayed messages may not be stored on the device.
    onServerEvent('message.deleted', ({ messageId }) =>
      notifyRemoved(new Set(getDisplayedIds().filter((id) => id === messageId))),
    ),
    onLocalMessagesChanged((change) => {
      if (change.conversationIds?.includes(conversationId)) {
        if (change.areCleared) notifyRemoved(new Set(getDisplayedIds()));
        else check();
      } else if (getDisplayedIds().some((id) => change.messageIds?.includes(id))) check();
    }),
    () => {
      isStopped = true;
    },
  );
}
