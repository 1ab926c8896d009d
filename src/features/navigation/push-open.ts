/** A chat to open, requested from outside the screens by a link or notification. */
export interface PushOpenTarget {
  conversationId: string;
  messageId?: string;
}

type Listener = (target: PushOpenTarget) => void;

let pendingTarget: PushOpenTarget | null = null;
let listener: Listener | null = null;

/** Opens the chat immediately if there is a listener; otherwise it waits for the next sign-in. */
export function dispatchPushOpen(target: PushOpenTarget) {
  if (listener) listener(target);
  else pendingTarget = target;
}

export function stashPushOpen(target: PushOpenTarget) {
  pendingTarget = target;
}

export function consumePendingPushOpen(): PushOpenTarget | null {
  const target = pendingTarget;
  pendingTarget = null;
  return target;
}

export function setPushOpenListener(newListener: Listener): () => void {
  listener = newListener;
  return () => {
    if (listener === newListener) listener = null;
  };
}
