import { useEffect } from 'react';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useIsChatVisible } from '@/store/chat-visibility';
import { useConversationListStore } from '@/store/conversation-list-store';
import { noteHiddenChatsActivity, useHiddenChatsStore } from '@/store/hidden-chats-store';
import { returnToList } from '../actions/leave-chat';
import { useChatState, useChatView } from '../chat-view';

/**
 * Closes a hidden chat along with its folder, and keeps URLs from opening real chats behind the decoy PIN.
 * Returns true while nothing of the chat may be rendered.
 */
export function useHiddenChatGuard(): boolean {
  const view = useChatView();
  const isVisible = useIsChatVisible();
  /** Comments are hidden along with their channel. */
  const parentId = useChatState(
    ({ detail, discussionParent }) => discussionParent?.chatId ?? detail?.discussionParentConversationId,
  );
  const isRevealed = useHiddenChatsStore((state) => state.revealed);
  // After a reload, the page shows the chat in its URL before the chat list has loaded.
  const isSecret = useChatState(({ detail }) => detail?.secret === true);
  const isListed = useConversationListStore(({ conversations }) =>
    conversations.some(({ conversationId }) => conversationId === view.chatId),
  );
  const isLocked =
    !isVisible(view.chatId) ||
    Boolean(parentId && !isVisible(parentId)) ||
    (isSecret && !isListed && !isRevealed);
  const areListsLoaded = useConversationListStore(({ isLoadingInitial }) => !isLoadingInitial);
  useEffect(() => (isSecret ? trackPlayback() : undefined), [isSecret]);
  useEffect(() => {
    if (isLocked) returnToList(view);
  }, [isLocked, view]);
  return isLocked || Boolean(parentId && !areListsLoaded); // the lists show whether the channel is hidden
}

/** Playing audio of this chat, but no other, counts as activity and so keeps the hidden folder open. */
const trackPlayback = () =>
  useAudioPlaybackStore.subscribe(({ isPlaying, playingAttachmentId, order }) => {
    if (isPlaying && playingAttachmentId && order.includes(playingAttachmentId)) noteHiddenChatsActivity();
  });
