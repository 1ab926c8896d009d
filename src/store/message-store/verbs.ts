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

/** They are the same whichever chats are on show. */
export const commonVerbs = {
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

  flushPendingOutgoing,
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

/** By way of the outbox. `made-up.ts` has the others. */
export const realSending = {
  prepareToSend,
  sendMessage,
  retrySend,
  discardPendingMessage,
  editWithFiles,
};

export type SendingVerbs = typeof realSending;
export type MessageVerbs = typeof commonVerbs & SendingVerbs;
