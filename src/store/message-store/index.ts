import { create } from 'zustand';
import { createArrivalSlice } from './arrivals';
import { createChangeFeedSlice } from './change-feed';
import { createDecodeSlice } from './decode';
import { createDiscussionSlice } from './discussions';
import { createEditSlice } from './edit';
import { createHistorySlice } from './history';
import { createLiveSlice } from './live';
import { createOpenSlice, hasFreshPreload as isFreshPreload } from './open';
import { createPreviewSlice } from './previews';
import { createReadSlice } from './read';
import { createSendSlice } from './send';
import { persistSnapshotFromLocal } from './snapshot-refresh';
import { createTimelineSlice, INITIAL_STATE } from './timelines';
import type { MessageStore } from './types';
import { wireMessageStore } from './wiring';

export { JUMP_CONTEXT_BELOW, UNREAD_ANCHOR_MAX } from './constants';
export { decodeFeedEnvelope, toCryptoConversationType } from './decode';
export { fetchOlderHistoryPage, loadStandaloneMessageRow } from './history';
export { isOwnReadEcho, markConversationReadLocalFirst, markConversationReadProgressive } from './read';
export { awayArrivalKeys, liveArrivalIds, unreadReactionMessageIds } from './shared-state';
export type * from './types';
export { isAppInFront } from './visibility';

/**
 * What the chat screens show of messages, and everything that can be done with them. Each slice is a file of
 * its own; they reach each other only through the store.
 */
export const useMessageStore = create<MessageStore>()((...store) => ({
  ...INITIAL_STATE,
  ...createTimelineSlice(...store),
  ...createReadSlice(...store),
  ...createDecodeSlice(...store),
  ...createChangeFeedSlice(...store),
  ...createOpenSlice(...store),
  ...createHistorySlice(...store),
  ...createPreviewSlice(...store),
  ...createDiscussionSlice(...store),
  ...createArrivalSlice(...store),
  ...createSendSlice(...store),
  ...createEditSlice(...store),
  ...createLiveSlice(...store),
}));

const { getState } = useMessageStore;

export const hideCallNotices = (callId?: string) => getState().hideCallNotices(callId);
export const resetPreviewToLatestLocal = (conversationId: string) =>
  getState().resetPreviewToLatestLocal(conversationId);
export const hasFreshPreload = (conversationId: string, unreadCount: number) =>
  isFreshPreload(getState, conversationId, unreadCount);
export const persistChatOpenSnapshotFromLocal = (conversationId: string) =>
  persistSnapshotFromLocal(getState, conversationId);

wireMessageStore(getState);
