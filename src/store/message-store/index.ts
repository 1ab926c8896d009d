import type { StoreApi, UseBoundStore } from 'zustand';
import { isDecoyMode } from '@/core/current-account';
import { commonActions, type MessageActions, type SendingActions, sendingActions } from './actions';
import { decoySendingActions } from './decoy-sending';
import { messageState } from './state';
import type { MessageStoreState } from './types';
import { wireMessageStore } from './wiring';

export { awayArrivalKeys, justSentClientIds, unreadReactionMessageIds } from './arriving/message-marks';
export { JUMP_CONTEXT_BELOW } from './constants';
export { decodeFeedEnvelope, toCryptoConversationType } from './decode';
export { loadStandaloneMessageRow } from './history/history';
export { fetchOlderHistoryPage } from './history/pages';
export { loadReplyOriginals } from './history/reply-originals';
export { readWholeHistory } from './history/whole-history';
export { hasFreshPreload } from './opening/open';
export { preserveScrollPosition } from './opening/openings';
export { persistChatOpenSnapshotFromLocal } from './opening/snapshot-refresh';
export { hideCallNotices, resetPreviewToLatestLocal } from './previews';
export { isOwnReadEcho, ownReadMark } from './reading/own-read-marks';
export {
  markConversationReadFromNotification,
  markConversationReadLocalFirst,
  markConversationReadProgressive,
} from './reading/read';
export { ReadProgress } from './reading/read-progress';
export { useUnseenCounts } from './reading/unread-counts';
export { isAppInView, isChatInView } from './reading/visibility';
export { discardAllPending } from './sending/send';
export type * from './types';

/** Behind the decoy PIN, messages go to the decoy chats, without the server. */
const currentActions = () => (isDecoyMode() ? decoySendingActions : sendingActions);

const sending: SendingActions = {
  prepareToSend: (...args) => currentActions().prepareToSend(...args),
  sendMessage: (...args) => currentActions().sendMessage(...args),
  retrySend: (...args) => currentActions().retrySend(...args),
  discardPendingMessage: (...args) => currentActions().discardPendingMessage(...args),
  editWithFiles: (...args) => currentActions().editWithFiles(...args),
};

export type MessageStore = MessageStoreState & MessageActions;

/**
 * The messages that chat screens display, and the actions that other modules can take on them. The steps
 * behind these are plain functions in the modules of this folder.
 *
 * To avoid deadlocks, a step may only wait for steps further right: lists → inbox sync → changes to a
 * message → new messages → storing them → decrypting and displaying them. Nothing waits for notifications.
 */
export const useMessageStore = messageState as UseBoundStore<StoreApi<MessageStore>>;
useMessageStore.setState({ ...commonActions, ...sending });
wireMessageStore();
