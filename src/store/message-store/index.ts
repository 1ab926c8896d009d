import type { StoreApi, UseBoundStore } from 'zustand';
import { isDecoyMode } from '@/core/this-account';
import { madeUpVerbs } from './made-up';
import { messageState } from './state';
import type { MessageStoreState } from './types';
import { type MessageVerbs, realVerbs } from './verbs';
import { wireMessageStore } from './wiring';

export { loadAnsweredRows } from './answered';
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
export { discardAllPending } from './send';
export { persistChatOpenSnapshotFromLocal } from './snapshot-refresh';
export type * from './types';
export { isChatInView } from './visibility';
export { readWholeHistory } from './whole-history';

/** The chats on show decide what a verb does. */
const verbs = Object.fromEntries(
  Object.keys(realVerbs).map((name) => {
    const verbOf = (all: MessageVerbs) =>
      all[name as keyof MessageVerbs] as (...values: unknown[]) => unknown;
    return [name, (...values: unknown[]) => verbOf(isDecoyMode() ? madeUpVerbs : realVerbs)(...values)];
  }),
) as MessageVerbs;

export type MessageStore = MessageStoreState & MessageVerbs;

/**
 * What the chat screens show of messages, and what others may do with them. The steps behind that are plain functions in
 * the modules of this folder.
 */
export const useMessageStore = messageState as UseBoundStore<StoreApi<MessageStore>>;
useMessageStore.setState(verbs);
wireMessageStore();
