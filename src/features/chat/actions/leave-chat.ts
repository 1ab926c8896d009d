import { router } from 'expo-router';
import { spaceIdOf } from '@/model/spaces';
import { useWidePaneStore } from '@/store/layout-store';
import { useMessageStore } from '@/store/message-store';
import { useSpacesStore } from '@/store/spaces-store';
import type { ChatView, ChatViewState } from '../chat-view';
import { confirmDiscardRecording } from '../confirm-discard-recording';

/** How the chat was opened, which decides where leaving it leads. */
export interface ChatOrigin {
  fromPush: boolean;
  fromFeed: boolean;
}

/** Returns the chat and post being commented on, which the device may know even if the server does not. */
export function getParentPost({ detail, discussionParent }: ChatViewState) {
  if (!detail?.isDiscussionThread) return null;
  const chatId = discussionParent?.chatId ?? detail.discussionParentConversationId;
  const messageId = discussionParent?.row.messageId ?? detail.discussionParentMessageId ?? undefined;
  return chatId ? { chatId, messageId } : null;
}

export const leaveChat = (view: ChatView, origin: ChatOrigin) =>
  confirmDiscardRecording(view, () => leave(view, origin));

function leave(view: ChatView, { fromPush, fromFeed }: ChatOrigin) {
  const { detail } = view.store.getState();
  if (view.embedded) {
    const pane = useWidePaneStore.getState();
    if (pane.fromFeed) {
      pane.clear();
      return router.navigate('/feed');
    }
    const parent = getParentPost(view.store.getState());
    return parent ? pane.select(parent.chatId, parent.messageId) : pane.clear();
  }
  if (fromPush) useSpacesStore.getState().setActiveSpace(spaceIdOf(detail));
  const returnsToList = fromPush || Boolean(detail?.participant?.isBot && !fromFeed);
  if (!router.canGoBack()) router.replace('/chats');
  else if (returnsToList) router.dismissTo('/chats');
  else router.back();
}

/** For chats that no longer exist, or that the user has lost access to. */
export function returnToList({ embedded }: ChatView) {
  if (embedded) useWidePaneStore.getState().clear();
  else if (router.canGoBack()) router.dismissTo('/chats');
  else router.replace('/chats');
}

/** Like `returnToList`, but after an async action: does nothing if the user has moved on to another chat. */
export function returnToListIfStillOpen(view: ChatView) {
  const { activeConversationId } = useMessageStore.getState();
  const visibleChatId = view.embedded ? useWidePaneStore.getState().chatId : activeConversationId;
  if (visibleChatId === view.chatId) returnToList(view);
}
