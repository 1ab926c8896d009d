import { useEffect } from 'react';
import { onInboxApplied } from '@/messaging/inbox-sync';
import { parentPlace } from '../actions/leave-chat';
import { offerUnsentText } from '../actions/unsent-text';
import { useChatView } from '../contract';

/** Somebody has taken the user out of the open chat, or deleted it while he was writing. */
export function useRemoval() {
  const view = useChatView();
  useEffect(
    () =>
      onInboxApplied((_changedIds, removedIds) => {
        // A deleted chat may have left the device before with the posts by which its comments are known.
        const places = [view.chatId, parentPlace(view.store.getState())?.chatId];
        if (removedIds.some((id) => places.includes(id))) offerUnsentText(view);
      }),
    [view],
  );
}
