import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { onBackOnline } from '@/session/server-events';
import { getLocalConversation } from '@/storage/conversations';
import { getMessageByDiscussionConversationId, onLocalMessagesChanged } from '@/storage/messages';
import type { LocalMessagesChange } from '@/storage/types';
import { useAuthStore } from '@/store/auth-store';
import { loadReplyOriginals, loadStandaloneMessageRow } from '@/store/message-store';
import { removeFromViewers } from '@/store/viewer-stores';
import { getParentPost } from '../actions/leave-chat';
import { useChatState, useChatView } from '../chat-view';

/**
 * Keeps the post above its comments up to date. Returns true once it is deleted or its comments are closed.
 */
export function useDiscussionParent(): boolean {
  const view = useChatView();
  const hasDetail = useChatState(({ detail }) => detail !== null);
  const [isClosed, setClosed] = useState(false);
  /** Reads of the post: how many were started, and the latest one that was displayed. */
  const reads = useRef({ started: 0, displayed: 0 });

  const showPost = async (chatId: string, request: Promise<MessageRow | null | undefined>) => {
    reads.current.started += 1;
    const readId = reads.current.started;
    const [row, chat] = await Promise.all([
      request.catch(() => null),
      getLocalConversation(chatId).catch(() => null),
    ]);
    if (!row || readId < reads.current.displayed) return;
    reads.current.displayed = readId;
    const previousRow = view.store.getState().discussionParent?.row;
    const hasTheseComments = (post?: MessageRow) => post?.discussionConversationId === view.chatId;
    // A device that was offline may not know yet that the post has comments.
    const hasLostComments = hasTheseComments(previousRow) && !hasTheseComments(row);
    if (row.isDeleted) removeFromViewers(previousRow?.attachments ?? []);
    if (row.isDeleted || hasLostComments) setClosed(true);
    else view.store.setState({ discussionParent: { chatId, chat, row } });
  };

  const load = useEffectEvent(async () => {
    if (!view.store.getState().detail?.isDiscussionThread) return;
    const stored = await getMessageByDiscussionConversationId(view.chatId).catch(() => null);
    // If the post is not on the device, it is found by the ids from the server.
    const parentPost = getParentPost(view.store.getState());
    const chatId = stored?.conversationId ?? parentPost?.chatId;
    const messageId = stored?.messageId ?? parentPost?.messageId;
    if (!chatId || !messageId) return;
    const ownId = useAuthStore.getState().user?.id ?? null;
    void showPost(chatId, loadStandaloneMessageRow(chatId, messageId, ownId));
  });
  useEffect(() => {
    if (!hasDetail) return;
    void load();
    // The post's own chat is not open, so nothing else checks how the post has changed while offline.
    return onBackOnline(() => load());
  }, [hasDetail]);

  const refreshPost = useEffectEvent(({ messageIds, conversationIds }: LocalMessagesChange) => {
    const { chatId, messageId } = getParentPost(view.store.getState()) ?? {};
    if (!chatId || !messageId) return;
    if (!messageIds?.includes(messageId) && !conversationIds?.includes(chatId)) return;
    const rows = loadReplyOriginals({ conversationId: chatId, conversationType: 'group' }, [messageId]);
    const post = rows.then(([row]) => row);
    void showPost(chatId, post);
  });
  useEffect(() => onLocalMessagesChanged(refreshPost), []);
  return isClosed;
}
