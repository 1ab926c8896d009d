import { create } from 'zustand';
import type { ConversationContext, MessageEnvelope, MessageRow } from '@/messaging/types';
import type { DecodeResult, MessageStore } from './types';

export { JUMP_CONTEXT_BELOW, UNREAD_ANCHOR_MAX } from './constants';
export { awayArrivalKeys, liveArrivalIds, unreadReactionMessageIds } from './shared-state';
export type * from './types';

export const useMessageStore = create<MessageStore>()(
  () =>
    ({
      byConversation: {},
      readCursorsByConversation: {},
      readElsewhere: null,
      activeConversationId: null,
      activeConversationMeta: null,
      activeConversationAtBottom: true,
    }) as unknown as MessageStore,
);

const unfinished = (): never => {
  throw new Error('not there yet');
};

export const toCryptoConversationType = (type: string | null): 'direct' | 'group' =>
  type === 'direct' ? 'direct' : 'group';
export const decodeFeedEnvelope: (
  envelope: MessageEnvelope,
  conversationType: string,
) => Promise<DecodeResult> = unfinished;
export const hideCallNotices: (callId?: string) => Promise<void> = unfinished;
export const resetPreviewToLatestLocal: (conversationId: string) => Promise<void> = unfinished;
export const markConversationReadLocalFirst: (conversationId: string, sequence: string) => void = unfinished;
export const markConversationReadProgressive: (
  conversationId: string,
  sequence: string,
  remainingUnread: number,
) => void = unfinished;
export const loadStandaloneMessageRow: (
  conversationId: string,
  messageId: string,
  ownUserId: string | null,
) => Promise<MessageRow | null> = unfinished;
export const fetchOlderHistoryPage: (
  context: ConversationContext,
  pageSize?: number,
) => Promise<{ hasMore: boolean }> = unfinished;
export const persistChatOpenSnapshotFromLocal: (conversationId: string) => Promise<void> = unfinished;
export const hasFreshPreload: (conversationId: string, unreadCount: number) => boolean = unfinished;
