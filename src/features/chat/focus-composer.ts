import { afterNextFrame } from '@/ui/after-next-frame';
import type { ChatView } from './contract';

/** After the next frames: another message has another composer. What has opened over it meanwhile keeps the focus. */
export function focusComposer(view: ChatView) {
  const focus = () => {
    if (!view.store.getState().sheet) view.composer?.focus();
  };
  afterNextFrame(focus);
}
