import { setActiveConversation, setActiveConversationAtBottom } from './active-chat';
import { ingestPushedMessages } from './arrivals';
import { resyncActiveConversation } from './change-feed';
import { deleteMessageAction, deleteMessagesAction } from './deletions';
import { disableMessageDiscussion, markDiscussionRead, openMessageDiscussion } from './discussions';
import { editMessage } from './edits';
import { editWithFiles } from './file-edits';
import { jumpToMessage, loadNewerHistory, loadOlderHistory, prefetchOlderHistory } from './history';
import { handleIncomingDeleted } from './incoming-changes';
import { openConversation, preloadConversation } from './open';
import { flushPendingOutgoing, prepareToSend } from './outbox';
import { refreshConversationPreview } from './previews';
import { clearReaction, setReaction } from './reactions';
import { searchConversationHistory } from './search';
import { discardPendingMessage, retrySend, sendMessage } from './send';
import { returnToLiveTail } from './stored-tail';

/** Everything that can be done with messages. */
export const realVerbs = {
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
  editWithFiles,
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

export type MessageVerbs = typeof realVerbs;
