import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { BackHandler } from 'react-native';
import { useEscapeKey } from '@/ui/back-press';
import { isMouseDevice } from '@/ui/pointer';
import { type ChatOrigin, leaveChat } from '../actions/leave-chat';
import { useChatState, useChatView } from '../chat-view';
import { closeChatSearch } from '../search/open-search';
import { useReturnToTopics } from '../threads/use-topics';
import { useChatEscape } from './use-chat-escape';

/** Each press ends one thing in progress; the last leaves the chat. Menus and sheets close themselves. */
export function useHardwareBack(origin: ChatOrigin) {
  const view = useChatView();
  const isFocused = useIsFocused();
  const returnToTopics = useReturnToTopics();

  const closeTopmost = useEffectEvent((): boolean => {
    const { search, selectedIds, emojiPanelOpen } = view.store.getState();
    if (search) closeChatSearch(view);
    else if (selectedIds) view.store.setState({ selectedIds: null });
    else if (emojiPanelOpen) view.store.setState({ emojiPanelOpen: false });
    else return false;
    return true;
  });
  const handleBack = useEffectEvent(() => {
    if (closeTopmost()) return true;
    if (returnToTopics) returnToTopics();
    else leaveChat(view, origin);
    return true;
  });

  useEffect(() => {
    if (!isFocused) return;
    const subscription = BackHandler.addEventListener('hardwareBackPress', () => handleBack());
    return () => subscription.remove();
  }, [isFocused]);
  // In a phone's browser, "back" would otherwise leave the chat instead of ending the recording or selection,
  // or returning to the topics.
  const hasActiveMode = useChatState(
    ({ isRecording, selectedIds, emojiPanelOpen }) =>
      isRecording || (!isMouseDevice() && (selectedIds !== null || emojiPanelOpen)),
  );
  useEscapeKey(hasActiveMode, handleBack);
  useEscapeKey(returnToTopics !== null && !isMouseDevice(), handleBack, /* keepsLayout */ false);
  const handleEscape = () => {
    const { editTarget, replyTarget } = view.store.getState();
    if (closeTopmost()) return;
    if (editTarget) view.store.setState({ editTarget: null });
    else if (replyTarget) view.store.setState({ replyTarget: null });
    else if (view.embedded) handleBack();
  };
  // Otherwise, Escape would first close what was opened earlier, such as a search of the chat list. On a
  // tablet, "back" would leave the app instead of closing the chat beside the list.
  const hasOpenPart = useChatState(({ selectedIds, emojiPanelOpen, editTarget, replyTarget }) =>
    Boolean(selectedIds || emojiPanelOpen || editTarget || replyTarget),
  );
  useEscapeKey(isMouseDevice() ? hasOpenPart : view.embedded, handleEscape, /* keepsLayout */ false);
  useChatEscape(handleEscape);
}
