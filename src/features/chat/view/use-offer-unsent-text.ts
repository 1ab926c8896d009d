import { useEffect } from 'react';
import { onInboxApplied } from '@/messaging/inbox-sync';
import { getParentPost } from '../actions/leave-chat';
import { offerUnsentText } from '../actions/unsent-text';
import { useChatView } from '../chat-view';

/** Offers to copy the user's unsent text when they are removed from the open chat, or the chat is deleted. */
export function useOfferUnsentText() {
  const view = useChatView();
  useEffect(
    () =>
      onInboxApplied((_changedIds, removedIds) => {
        // Comments also end if only the chat of their post is reported as removed.
        const chatIds = [view.chatId, getParentPost(view.store.getState())?.chatId];
        if (removedIds.some((id) => chatIds.includes(id))) offerUnsentText(view);
      }),
    [view],
  );
}
