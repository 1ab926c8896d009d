import { useEffect } from 'react';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { noteHiddenChatsActivity, useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useShownChats } from '@/store/shown-chats';
import { returnToList } from '../actions/leave-chat';
import { useChatState, useChatView } from '../contract';

/**
 * A hidden chat closes with its folder, and no address leads to a real chat behind the decoy PIN. True while nothing of
 * it may be drawn.
 */
export function useHiddenChatGuard(): boolean {
  const view = useChatView();
  const isShown = useShownChats();
  /** Comments go with their channel. */
  const parentId = useChatState(
    ({ detail, discussionParent }) => discussionParent?.chatId ?? detail?.discussionParentConversationId,
  );
  const revealed = useHiddenChatsStore((state) => state.revealed);
  // After a reload the page shows the chat of its address before the chat list is loaded.
  const isSecret = useChatState(({ detail }) => detail?.secret === true);
  const isListed = useConversationListStore(({ conversations }) =>
    conversations.some(({ conversationId }) => conversationId === view.chatId),
  );
  const isLocked =
    !isShown(view.chatId) || Boolean(parentId && !isShown(parentId)) || (isSecret && !isListed && !revealed);
  const areListsRead = useConversationListStore(({ isLoadingInitial }) => !isLoadingInitial);
  useEffect(() => (isSecret ? noteListening() : undefined), [isSecret]);
  useEffect(() => {
    if (isLocked) returnToList(view);
  }, [isLocked, view]);
  return isLocked || Boolean(parentId && !areListsRead); // they tell whether the channel is a hidden one
}

/** Listening to this chat counts as activity, which keeps the hidden folder open. Music from elsewhere does not. */
const noteListening = () =>
  useAudioPlaybackStore.subscribe(({ isPlaying, playingAttachmentId, order }) => {
    if (isPlaying && playingAttachmentId && order.includes(playingAttachmentId)) noteHiddenChatsActivity();
  });
