import type { StoreApi, UseBoundStore } from 'zustand';
import { setActiveConversation, setActiveConversationAtBottom } from './active-chat';
import { ingestPushedMessages } from './arrivals';
import { resyncActiveConversation } from './change-feed';
import { deleteMessageAction, deleteMessagesAction } from './deletions';
import { disableMessageDiscussion, markDiscussionRead, openMessageDiscussion } from './discussions';
import { editMessage } from './edits';
import { jumpToMessage, loadNewerHistory, loadOlderHistory, prefetchOlderHistory } from './history';
import { handleIncomingDeleted } from './incoming-changes';
import { openConversation, preloadConversation } from './open';
import { flushPendingOutgoing, prepareToSend } from './outbox';
import { refreshConversationPreview } from './previews';
import { clearReaction, setReaction } from './reactions';
import { searchConversationHistory } from './search';
import { discardPendingMessage, retrySend, sendMessage } from './send';
import { messageState } from './state';
import { returnToLiveTail } from './stored-tail';
import type { MessageStoreState } from './types';
import { wireMessageStore } from './wiring';

export { awayArrivalKeys, liveArrivalIds, unreadReactionMessageIds } from './arrival-marks';
export { JUMP_CONTEXT_BELOW } from './constants';
export { decodeFeedEnvelope, toCryptoConversationType } from './decode';
export { loadStandaloneMessageRow } from './history';
export { hasFreshPreload } from './open';
export { fetchOlderHistoryPage } from './pages';
export { hideCallNotices, resetPreviewToLatestLocal } from './previews';
export {
  isOwnReadEcho,
  markConversationReadLocalFirst,
  markConversationReadProgressive,
  ownReadMark,
} from './read';
export { persistChatOpenSnapshotFromLocal } from './snapshot-refresh';
export type * from './types';
export { isAppInFront } from './visibility';
export { readWholeHistory } from './whole-history';

/** Everything that can be done with messages. */
const verbs = {
  setActiveConversation,
  setActiveConversationAtBottom,

  preloadConversation,
  openConversation,
  loadOlderHistory,
  prefetchOlderHistory,
  loadNewerHistory,
  returnToLiveTail,
  jumpToMessage,
  searchConversationHistory,
  resyncActiveConversation,

  prepareToSend,
  sendMessage,
  retrySend,
  flushPendingOutgoing,
  discardPendingMessage,
  editMessage,
  deleteMessageAction,
  deleteMessagesAction,
  handleIncomingDeleted,
  setReaction,
  clearReaction,

  openMessageDiscussion,
  disableMessageDiscussion,
  markDiscussionRead,

  ingestPushedMessages,
  refreshConversationPreview,
};

export type MessageStore = MessageStoreState & typeof verbs;

/**
 * What the chat screens show of messages, and what others may do with them. The steps behind that are plain functions in
 * the modules of this folder.
 */
export const useMessageStore = messageState as UseBoundStore<StoreApi<MessageStore>>;
useMessageStore.setState(verbs);
wireMessageStore();
