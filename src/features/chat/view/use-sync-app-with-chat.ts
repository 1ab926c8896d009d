import { useEffect } from 'react';
import { spaceIdOf } from '@/model/spaces';
import { useContactsStore } from '@/store/contacts-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useUnreadStore } from '@/store/unread-store';
import type { ChatOrigin } from '../actions/leave-chat';
import { useChatState, useChatView } from '../chat-view';

/** Updates the rest of the app according to the open chat. */
export function useSyncAppWithChat({ fromFeed }: Pick<ChatOrigin, 'fromFeed'>) {
  const { embedded } = useChatView();
  const type = useChatState(({ detail }) => detail?.type);
  const spaceId = useChatState(({ detail }) => detail && spaceIdOf(detail));

  // Going back leads to the list that contains the chat, or to the feed, which leaves the list as it was.
  useEffect(() => {
    if (!embedded && !fromFeed && spaceId) useSpacesStore.getState().setActiveSpace(spaceId);
  }, [embedded, fromFeed, spaceId]);
  useEffect(() => {
    if (type === 'direct') void useContactsStore.getState().refreshIfStale();
    if (type === 'system') void useUnreadStore.getState().refresh();
  }, [type]);
}
