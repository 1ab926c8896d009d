/**
 * Keeps hidden chats out of the feed while their folder is closed, and always the spaces that this device
 * hides.
 */
import { useMemo } from 'react';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import { isChatVisible, useIsChatVisible } from '@/store/chat-visibility';
import { isWithheldSpace } from '@/store/revealed-spaces';
import { feedState } from './state';

export const isVisibleSource = ({ id, spaceId }: Pick<FeedSource, 'id' | 'spaceId'>): boolean =>
  !isWithheldSpace(spaceId) && isChatVisible(id);

export function isVisibleItem({ conversationId, feedSpaceIds }: FeedItem): boolean {
  const source = feedState.getState().conversations[conversationId];
  return source !== undefined && isVisibleSource(source) && !feedSpaceIds.some(isWithheldSpace);
}

/** A name by which the React compiler recognises a hook. */
const useFeedState = feedState;

/** Returns the muted sources that may be named: no hidden chats while their folder is closed. */
export function useMutedSources(): string[] {
  const mutedIds = useFeedState((state) => state.mutedIds);
  const isVisible = useIsChatVisible();
  return useMemo(() => mutedIds.filter(isVisible), [mutedIds, isVisible]);
}
