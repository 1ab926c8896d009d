import { useMemo } from 'react';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { isWithheldSpace } from '@/store/revealed-spaces';
import { feedState } from './state';

/** Chats of the hidden folder, while it is closed, and spaces that this device hides leave no trace in the feed. */

export const isOpenSource = ({ id, spaceId }: Pick<FeedSource, 'id' | 'spaceId'>): boolean =>
  !isWithheldSpace(spaceId) &&
  (useHiddenChatsStore.getState().revealed || !useConversationListStore.getState().secretIds.has(id));

export function mayBeSeen({ conversationId, feedSpaceIds }: FeedItem): boolean {
  const source = feedState.getState().conversations[conversationId];
  return source !== undefined && isOpenSource(source) && !feedSpaceIds.some(isWithheldSpace);
}

/** By this name the compiler knows a hook. */
const useFeedState = feedState;

/** The muted sources that may be named: none of the hidden folder, while it is closed. */
export function useMutedSources(): string[] {
  const mutedIds = useFeedState((state) => state.mutedIds);
  const secretIds = useConversationListStore((state) => state.secretIds);
  const revealed = useHiddenChatsStore((state) => state.revealed);
  return useMemo(
    () => (revealed ? mutedIds : mutedIds.filter((id) => !secretIds.has(id))),
    [mutedIds, secretIds, revealed],
  );
}
