import { useEffect, useEffectEvent } from 'react';
import { getMessageByDiscussionConversationId } from '@/storage/messages';
import { useAuthStore } from '@/store/auth-store';
import { loadStandaloneMessageRow } from '@/store/message-store';
import { useChatState, useChatView } from '../contract';

/** Comments open under their post. How many of them are unread stands at the post, not in the chat list. */
export function useDiscussionParent() {
  const view = useChatView();
  const isKnown = useChatState(({ detail }) => detail !== null);
  const load = useEffectEvent(async () => {
    const { detail, unreadAtOpen } = view.store.getState();
    if (!detail?.isDiscussionThread) {
      view.store.setState({ unreadAtOpen: unreadAtOpen ?? 0 });
      return;
    }
    // Without it on the device the server's ids lead to the post.
    const stored = await getMessageByDiscussionConversationId(view.chatId).catch(() => null);
    view.store.setState({ unreadAtOpen: stored?.discussionUnreadCount ?? 0 });
    const chatId = stored?.conversationId ?? detail.discussionParentConversationId;
    const messageId = stored?.messageId ?? detail.discussionParentMessageId;
    if (!chatId || !messageId) return;
    const ownId = useAuthStore.getState().user?.id ?? null;
    const row = await loadStandaloneMessageRow(chatId, messageId, ownId).catch(() => null);
    if (row) view.store.setState({ discussionParent: { chatId, row } });
  });
  useEffect(() => {
    if (isKnown) void load();
  }, [isKnown]);
}
