import { useEffect, useEffectEvent, useRef } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import type { TopicSelection } from '@/store/group-topics-store';
import { keepReaderPlace, useMessageStore } from '@/store/message-store';
import { useChatState, useChatView } from '../contract';
import { stableKey } from '../rows/stable-key';
import { openTopicOf } from '../threads/choose-topic';
import type { TimelineListHandle } from './timeline-list-types';

/** How long a message stays highlighted after a jump, including the fade. */
const HIGHLIGHT_MS = 6100;

/** The only way to jump to a message of the chat, shared by quotes, search results, pins and links. */
export function useJumps(list: React.RefObject<TimelineListHandle | null>, topic: TopicSelection) {
  const view = useChatView();
  const isOnWay = useRef(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      view.store.setState({ highlight: null });
    },
    [view],
  );

  const rowOf = (messageId: string) => {
    const rows = useMessageStore.getState().byConversation[view.chatId]?.rows;
    return rows?.find((candidate) => candidate.messageId === messageId && !candidate.isDeleted);
  };

  const highlight = (messageId: string) => {
    clearTimeout(timer.current);
    view.store.setState(({ highlight: last }) => ({ highlight: { messageId, tick: (last?.tick ?? 0) + 1 } }));
    timer.current = setTimeout(() => view.store.setState({ highlight: null }), HIGHLIGHT_MS);
  };

  /** If the message is in another topic, that topic continues the jump. */
  const find = async (messageId: string): Promise<MessageRow | 'in its topic' | null> => {
    view.store.setState({ isFinding: true });
    try {
      if (!rowOf(messageId)) await useMessageStore.getState().jumpToMessage(view.context(), messageId);
      const row = rowOf(messageId);
      return row && (await openTopicOf(view, row, topic)) ? 'in its topic' : (row ?? null);
    } finally {
      view.store.setState({ isFinding: false });
    }
  };

  const jump = async (messageId: string): Promise<boolean> => {
    if (isOnWay.current) return false;
    isOnWay.current = true;
    keepReaderPlace(view.chatId); // otherwise a chat that is still opening would show another position, in another list
    const found = await find(messageId).catch(() => null);
    if (found === 'in its topic') return true; // the jump is still in progress
    isOnWay.current = false;
    if (!found) return false;
    list.current?.place({ key: stableKey(found), middle: true });
    highlight(messageId);
    return true;
  };
  return { jump, isOnWay: () => isOnWay.current };
}

export interface JumpWish {
  /** A message to jump to once the chat is displayed, and again whenever `jumpAt` changes. */
  target?: string;
  jumpAt?: string;
}

/** Identifies a requested jump, which happens once, even if the messages reappear later. */
export const wishOf = ({ target, jumpAt }: JumpWish) => [target, jumpAt].join();

export function useTarget(jump: (messageId: string) => Promise<boolean>, target?: string, jumpAt?: string) {
  const goThere = useEffectEvent(() => target && void jump(target));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new `jumpAt` repeats the jump to the same message
  useEffect(() => {
    goThere();
  }, [target, jumpAt]);
}

/** Finishes a jump that had to open another topic first, or started before any message was loaded. */
export function useWaitingTarget(jump: (messageId: string) => Promise<boolean>) {
  const { store } = useChatView();
  const waitingTarget = useChatState((state) => state.waitingTarget);
  const goThere = useEffectEvent((messageId: string) => {
    store.setState({ waitingTarget: null });
    void jump(messageId);
  });
  useEffect(() => {
    if (waitingTarget) goThere(waitingTarget);
  }, [waitingTarget]);
}
