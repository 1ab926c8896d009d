import { afterNextFrame } from '@/ui/after-next-frame';
import type { ChatView } from './chat-view';

/** Waits a few frames for the next message's composer. Anything opened on top keeps the focus. */
export function focusComposer(view: ChatView) {
  const focus = () => {
    if (!view.store.getState().sheet) view.composer?.focus();
  };
  afterNextFrame(focus);
}
