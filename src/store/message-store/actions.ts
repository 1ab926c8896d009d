import { resyncActiveConversation } from './arriving/change-feed';
import { handleIncomingDeleted } from './arriving/incoming-changes';
import { ingestPushedMessages } from './arriving/ingest';
import { deleteMessageAction, deleteMessagesAction } from './changing/deletions';
import { editMessage } from './changing/edits';
import { editWithFiles } from './changing/file-edits';
import { clearReaction, setReaction } from './changing/reactions';
import { disableMessageDiscussion, markDiscussionRead, openMessageDiscussion } from './discussions';
import { jumpToMessage, loadNewerHistory, loadOlderHistory, prefetchOlderHistory } from './history/history';
import { searchConversationHistory } from './history/search';
import { setActiveConversation, setActiveConversationAtBottom } from './opening/active-chat';
import { openConversation, preloadConversation } from './opening/open';
import { refreshConversationPreview } from './previews';
import { flushPendingOutgoing, prepareToSend } from './sending/outbox';
import { discardPendingMessage, retrySend, sendMessage } from './sending/send';
import { returnToLiveTail } from './timeline/stored-tail';

/** Actions that work the same way for real and decoy chats. */
export const commonActions = {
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

/** Actions for real chats. `decoy-sending.ts` has the same ones for decoy chats. */
export const sendingActions = {
  prepareToSend,
  sendMessage,
  retrySend,
  discardPendingMessage,
  editWithFiles,
};

export type SendingActions = typeof sendingActions;
export type MessageActions = typeof commonActions & SendingActions;
