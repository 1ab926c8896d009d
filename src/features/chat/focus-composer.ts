import { afterNextFrame } from '@/ui/after-next-frame';
import type { ChatView } from './chat-view';

/** Focuses the composer once the current changes have rendered. A sheet on top keeps the focus. */
export function focusComposer(view: ChatView) {
  const focus = () => {
    if (!view.store.getState().sheet) view.composer?.focus();
  };
  afterNextFrame(focus);
}
