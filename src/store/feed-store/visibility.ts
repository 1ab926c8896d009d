import { useMemo } from 'react';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import { isWithheldSpace } from '@/store/revealed-spaces';
import { isShownChat, useShownChats } from '@/store/shown-chats';
import { feedState } from './state';

/** Chats of the hidden folder, while it is closed, and spaces that this device hides leave no trace in the feed. */

export const isOpenSource = ({ id, spaceId }: Pick<FeedSource, 'id' | 'spaceId'>): boolean =>
  !isWithheldSpace(spaceId) && isShownChat(id);

export function mayBeSeen({ conversationId, feedSpaceIds }: FeedItem): boolean {
  const source = feedState.getState().conversations[conversationId];
  return source !== undefined && isOpenSource(source) && !feedSpaceIds.some(isWithheldSpace);
}

/** By this name the compiler knows a hook. */
const useFeedState = feedState;

/** The muted sources that may be named: none of the hidden folder, while it is closed. */
export function useMutedSources(): string[] {
  const mutedIds = useFeedState((state) => state.mutedIds);
  const isShown = useShownChats();
  return useMemo(() => mutedIds.filter(isShown), [mutedIds, isShown]);
}
