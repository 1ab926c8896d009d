import type { ChatView } from '../chat-view';
import { closeChatSearch } from '../search/open-search';

/** Scrolls to a message, as soon as the chat displays any. */
export function goToMessage(view: ChatView, messageId: string) {
  if (view.timeline) {
    void view.timeline.scrollToMessage(messageId);
    return;
  }
  if (view.store.getState().search?.isListOpen) closeChatSearch(view);
  view.store.setState({ pendingJumpTarget: messageId });
}
