import { useEffect, useEffectEvent, useState } from 'react';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { hasFreshPreload, useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../chat-view';
import { stableKey } from '../rows/stable-key';
import { type ChatScrollPosition, getScrollPosition } from './scroll-positions';

/**
 * Returns whether the rows in memory are from an earlier visit: they do not show where the unread messages
 * start.
 */
export function useHasStaleRows(hasTarget: boolean): boolean {
  const { chatId } = useChatView();
  const isOpened = useChatState((state) => state.isOpened);
  const [isFresh] = useState(() => hasTarget || hasFreshPreload(chatId));
  return !isOpened && !isFresh;
}

/** Returns where the user left the chat, after loading the history around it if necessary. */
export function useSavedScrollPosition(
  timeline: ConversationTimeline | undefined,
  rows: MessageRow[],
  positionKey: string,
  hasTarget: boolean,
  /** Returns whether the displayed topic has new messages, which take precedence. */
  hasNewMessages: () => Promise<boolean>,
) {
  const view = useChatView();
  const isOpened = useChatState((state) => state.isOpened);
  const [position, setPosition] = useState<ChatScrollPosition | null>(() =>
    hasTarget ? null : getScrollPosition(positionKey),
  );
  const [isResolved, setResolved] = useState(position === null);
  const hasUnreadAnchor = Boolean(timeline?.unreadAnchorSequence);
  const isPositionLoaded = () => rows.some((row) => stableKey(row) === position?.key);
  // The first unread message takes precedence over the saved position.
  if (!isResolved && (hasUnreadAnchor || isPositionLoaded())) setResolved(true);

  const loadHistoryAroundPosition = useEffectEvent(async () => {
    const messageId = (await hasNewMessages()) ? null : position?.messageId;
    const { jumpToMessage } = useMessageStore.getState();
    const index = messageId ? await jumpToMessage(view.context(), messageId).catch(() => null) : null;
    if (index === null) setPosition(null);
    setResolved(true);
  });
  const mustLoad =
    isOpened && !isResolved && timeline?.isLoadingInitial === false && !timeline.unreadAnchorPending;
  useEffect(() => {
    if (mustLoad) void loadHistoryAroundPosition();
  }, [mustLoad]);
  return { position, isLoading: !isResolved };
}
