import { useEffect, useEffectEvent } from 'react';
import { getMessageByDiscussionConversationId } from '@/storage/messages';
import { useAuthStore } from '@/store/auth-store';
import { loadStandaloneMessageRow } from '@/store/message-store';
import { useChatState, useChatView } from '../contract';

/** Comments open under their post. */
export function useDiscussionParent() {
  const view = useChatView();
  const isKnown = useChatState(({ detail }) => detail !== null);
  const load = useEffectEvent(async () => {
    const { detail } = view.store.getState();
    if (!detail?.isDiscussionThread) return;
    // Without it on the device the server's ids lead to the post.
    const stored = await getMessageByDiscussionConversationId(view.chatId).catch(() => null);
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
