import { router } from 'expo-router';
import { spaceIdOf } from '@/model/spaces';
import { useWidePaneStore } from '@/store/layout-store';
import { useMessageStore } from '@/store/message-store';
import { useSpacesStore } from '@/store/spaces-store';
import type { ChatView, ChatViewState } from '../contract';
import { unlessRecording } from '../unless-recording';

/** How the chat was reached decides where leaving it leads. */
export interface ChatOrigin {
  fromPush: boolean;
  fromFeed: boolean;
}

/** The chat and the post to which the comments belong; the device may know them when the server tells nothing. */
export function parentPlace({ detail, discussionParent }: ChatViewState) {
  if (!detail?.isDiscussionThread) return null;
  const chatId = discussionParent?.chatId ?? detail.discussionParentConversationId;
  const messageId = discussionParent?.row.messageId ?? detail.discussionParentMessageId ?? undefined;
  return chatId ? { chatId, messageId } : null;
}

export const leaveChat = (view: ChatView, origin: ChatOrigin) =>
  unlessRecording(view, () => leave(view, origin));

function leave(view: ChatView, { fromPush, fromFeed }: ChatOrigin) {
  const { detail } = view.store.getState();
  if (view.embedded) {
    const parent = parentPlace(view.store.getState());
    const pane = useWidePaneStore.getState();
    if (pane.fromFeed) {
      pane.clear();
      return router.navigate('/feed');
    }
    return parent ? pane.select(parent.chatId, parent.messageId) : pane.clear();
  }
  if (fromPush) useSpacesStore.getState().setActiveSpace(spaceIdOf(detail));
  const toList = fromPush || Boolean(detail?.participant?.isBot && !fromFeed);
  if (!router.canGoBack()) router.replace('/chats');
  else if (toList) router.dismissTo('/chats');
  else router.back();
}

/** The chat is not there any more, or not for this person. */
export function returnToList({ embedded }: ChatView) {
  if (embedded) useWidePaneStore.getState().clear();
  else if (router.canGoBack()) router.dismissTo('/chats');
  else router.replace('/chats');
}

/** The same at the end of something that takes time: whoever has gone elsewhere meanwhile stays there. */
export function returnToListFromHere(view: ChatView) {
  const { activeConversationId } = useMessageStore.getState();
  const inFront = view.embedded ? useWidePaneStore.getState().chatId : activeConversationId;
  if (inFront === view.chatId) returnToList(view);
}
