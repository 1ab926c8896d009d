import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { getMessageByDiscussionConversationId, onLocalMessagesChanged } from '@/storage/messages';
import type { LocalMessagesChange } from '@/storage/types';
import { useAuthStore } from '@/store/auth-store';
import { onChatsVanished, tellCommentsVanished } from '@/store/conversation-list-store';
import { loadAnsweredRows, loadStandaloneMessageRow } from '@/store/message-store';
import { toast } from '@/store/toast';
import { type ChatOrigin, leaveChat, parentPlace } from '../actions/leave-chat';
import { offerUnsentText } from '../actions/unsent-text';
import { useChatState, useChatView } from '../contract';

const CLOSED = 'Комментарии закрыты';

/** Comments stand under their post, show it as it is now, and close with it. */
export function useDiscussionParent(origin: ChatOrigin) {
  const view = useChatView();
  const isKnown = useChatState(({ detail }) => detail !== null);
  const [isGone, setGone] = useState(false);
  /** Readings of the post: how many were begun, and the latest that was shown. */
  const readings = useRef({ begun: 0, shown: 0 });

  const show = async (chatId: string, reading: Promise<MessageRow | null | undefined>) => {
    readings.current.begun += 1;
    const place = readings.current.begun;
    const row = await reading.catch(() => null);
    if (!row || place < readings.current.shown) return;
    readings.current.shown = place;
    const { discussionParent: before } = view.store.getState();
    // A device that was away may not know yet that the post has comments.
    const hadThese = before?.row.discussionConversationId === view.chatId;
    if (row.isDeleted || (hadThese && row.discussionConversationId !== view.chatId)) setGone(true);
    else view.store.setState({ discussionParent: { chatId, row } });
  };

  const load = useEffectEvent(async () => {
    const { detail } = view.store.getState();
    if (!detail?.isDiscussionThread) return;
    // Without it on the device the server's ids lead to the post.
    const stored = await getMessageByDiscussionConversationId(view.chatId).catch(() => null);
    const chatId = stored?.conversationId ?? detail.discussionParentConversationId;
    const messageId = stored?.messageId ?? detail.discussionParentMessageId;
    if (!chatId || !messageId) return;
    const ownId = useAuthStore.getState().user?.id ?? null;
    void show(chatId, loadStandaloneMessageRow(chatId, messageId, ownId));
  });
  useEffect(() => {
    if (isKnown) void load();
  }, [isKnown]);

  const follow = useEffectEvent(({ messageIds, conversationIds }: LocalMessagesChange) => {
    const { chatId, messageId } = parentPlace(view.store.getState()) ?? {};
    if (!chatId || !messageId) return;
    if (!messageIds?.includes(messageId) && !conversationIds?.includes(chatId)) return;
    const context = { conversationId: chatId, groupStateVersion: null, peerUserId: null };
    const reading = loadAnsweredRows({ ...context, conversationType: 'group' }, [messageId]);
    void show(
      chatId,
      reading.then(([row]) => row),
    );
  });
  useEffect(() => onLocalMessagesChanged(follow), []);

  // The server may tell of their end only by refusing them.
  const isRefused = useChatState((state) => state.loadError !== null && parentPlace(state) !== null);
  const isFocused = useIsFocused();
  const mustClose = (isGone || isRefused) && isFocused;
  const close = useEffectEvent(() => {
    toast(CLOSED);
    offerUnsentText(view);
    leaveChat(view, origin);
  });
  useEffect(() => {
    if (mustClose) close();
  }, [mustClose]);

  useEffect(
    () =>
      onChatsVanished((chats) => {
        const parent = parentPlace(view.store.getState());
        if (!parent || !chats.has(parent.chatId)) return;
        toast(CLOSED);
        tellCommentsVanished(view.chatId);
      }),
    [view],
  );
}
