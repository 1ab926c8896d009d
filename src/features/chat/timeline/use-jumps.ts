import { useEffect, useEffectEvent, useRef } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import type { TopicSelection } from '@/store/group-topics-store';
import { preserveScrollPosition, useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../chat-view';
import { stableKey } from '../rows/stable-key';
import { openTopicOf } from '../threads/choose-topic';
import type { TimelineListHandle } from './timeline-list-types';

/** How long a message stays highlighted after a jump, including the fade. */
const HIGHLIGHT_MS = 6100;

/** The only way to jump to a message of the chat, shared by quotes, search results, pins and links. */
export function useJumps(list: React.RefObject<TimelineListHandle | null>, topic: TopicSelection) {
  const view = useChatView();
  const isJumpPending = useRef(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      view.store.setState({ highlight: null });
    },
    [view],
  );

  const findRow = (messageId: string) => {
    const rows = useMessageStore.getState().byConversation[view.chatId]?.rows;
    return rows?.find((candidate) => candidate.messageId === messageId && !candidate.isDeleted);
  };

  const highlight = (messageId: string) => {
    clearTimeout(timer.current);
    view.store.setState(({ highlight: last }) => ({ highlight: { messageId, tick: (last?.tick ?? 0) + 1 } }));
    timer.current = setTimeout(() => view.store.setState({ highlight: null }), HIGHLIGHT_MS);
  };

  /** Loads the message if necessary. If it is in another topic, opens that one, which continues the jump. */
  const locateMessage = async (messageId: string): Promise<MessageRow | 'in other topic' | null> => {
    view.store.setState({ isLocatingMessage: true });
    try {
      if (!findRow(messageId)) await useMessageStore.getState().jumpToMessage(view.context(), messageId);
      const row = findRow(messageId);
      if (!row) return null;
      const isInOtherTopic = await openTopicOf(view, row, topic);
      return isInOtherTopic ? 'in other topic' : row;
    } finally {
      view.store.setState({ isLocatingMessage: false });
    }
  };

  const jump = async (messageId: string): Promise<boolean> => {
    if (isJumpPending.current) return false;
    isJumpPending.current = true;
    // Otherwise a chat that is still opening would replace these messages and scroll away from the target.
    preserveScrollPosition(view.chatId);
    const row = await locateMessage(messageId).catch(() => null);
    if (row === 'in other topic') return true; // the jump is still in progress
    isJumpPending.current = false;
    if (!row) return false;
    list.current?.scrollToEntry({ key: stableKey(row), centred: true });
    highlight(messageId);
    return true;
  };
  return { jump, isJumpPending: () => isJumpPending.current };
}

export interface JumpRequest {
  /** A message to jump to once the chat is displayed, and again whenever `jumpAt` changes. */
  target?: string;
  jumpAt?: string;
}

/** Identifies a requested jump, which happens once, even if the messages reappear later. */
export const getJumpKey = ({ target, jumpAt }: JumpRequest) => [target, jumpAt].join();

export function useJumpToTarget(
  jump: (messageId: string) => Promise<boolean>,
  target?: string,
  jumpAt?: string,
) {
  const jumpToTarget = useEffectEvent(() => target && void jump(target));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new `jumpAt` repeats the jump to the same message
  useEffect(() => {
    jumpToTarget();
  }, [target, jumpAt]);
}

/** Finishes a jump that had to open another topic first, or started before any message was loaded. */
export function usePendingJump(jump: (messageId: string) => Promise<boolean>) {
  const { store } = useChatView();
  const pendingJumpTarget = useChatState((state) => state.pendingJumpTarget);
  const jumpToTarget = useEffectEvent((messageId: string) => {
    store.setState({ pendingJumpTarget: null });
    void jump(messageId);
  });
  useEffect(() => {
    if (pendingJumpTarget) jumpToTarget(pendingJumpTarget);
  }, [pendingJumpTarget]);
}
