import { useEffect, useRef } from 'react';
import type { TopicSelection } from '@/store/group-topics-store';
import { useChatView } from '../chat-view';
import { useMatchJumps } from '../search/use-match-jumps';
import type { TimelineListHandle } from './timeline-list-types';
import { useJumps, useJumpToTarget, usePendingJump } from './use-jumps';

const noop = () => {};

interface EmptyTopicJumpsProps {
  topic: TopicSelection;
  target?: string;
  jumpAt?: string;
}

/** Replaces the list of an empty topic, so that pins, search matches and links still work from there. */
export function EmptyTopicJumps({ topic, target, jumpAt }: EmptyTopicJumpsProps) {
  const view = useChatView();
  const noList = useRef<TimelineListHandle>(null);
  const { jump: startJump } = useJumps(noList, topic);
  const jump = async (messageId: string) => {
    const isFound = await startJump(messageId);
    // The list that contains the message finishes the jump.
    if (isFound) view.store.setState({ pendingJumpTarget: messageId });
    return isFound;
  };
  useJumpToTarget(jump, target, jumpAt);
  usePendingJump(jump);
  useMatchJumps(jump);
  useEffect(() => {
    view.timeline = {
      rows: [],
      scrollToMessage: jump,
      scrollToNewest: noop,
      markReadToEnd: noop,
    };
    return () => {
      view.timeline = null;
    };
  });
  return null;
}
