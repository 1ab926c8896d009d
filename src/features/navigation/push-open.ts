/** A chat to open, requested from outside the screens by a link or notification. */
export interface PushOpenTarget {
  conversationId: string;
  messageId?: string;
}

type Listener = (target: PushOpenTarget) => void;

let pending: PushOpenTarget | null = null;
let listener: Listener | null = null;

/** Opens the chat immediately if there is a listener; otherwise it waits for the next sign-in. */
export function dispatchPushOpen(target: PushOpenTarget) {
  if (listener) listener(target);
  else pending = target;
}

export function stashPushOpen(target: PushOpenTarget) {
  pending = target;
}

export function consumePendingPushOpen(): PushOpenTarget | null {
  const target = pending;
  pending = null;
  return target;
}

export function setPushOpenListener(next: Listener): () => void {
  listener = next;
  return () => {
    if (listener === next) listener = null;
  };
}
