import { useEffect, useEffectEvent } from 'react';
import { useChatView } from '../chat-view';
import { chooseTopic } from '../threads/choose-topic';
import { getJumpKey, type JumpRequest } from './use-jumps';

/**
 * Opens a requested message from the list of topics, but only once: users who return want to see the list.
 */
export function useJumpFromTopicList(request: JumpRequest, onPositioned?: () => void) {
  const view = useChatView();
  const { target } = request;
  const jumpKey = getJumpKey(request);
  const start = useEffectEvent(() => {
    const { lastShown } = view.store.getState();
    if (!target || jumpKey === lastShown?.jumpKey) return onPositioned?.();
    chooseTopic(view, null); // the jump continues to the message's own topic
    view.store.setState({ pendingJumpTarget: target, lastShown: { opening: 0, ...lastShown, jumpKey } });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new time repeats the jump to the same message
  useEffect(() => start(), [jumpKey]);
}
