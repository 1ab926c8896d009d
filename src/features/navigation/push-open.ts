/** One chat that something outside the screens wants opened: a link, a notification. */
export interface PushOpenTarget {
  conversationId: string;
  messageId?: string;
}

type Listener = (target: PushOpenTarget) => void;

let pending: PushOpenTarget | null = null;
let listener: Listener | null = null;

/** Opens the chat at once when somebody listens; else it waits for the next sign-in. */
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
