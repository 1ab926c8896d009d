import { afterNextFrame } from '@/ui/after-next-frame';
import type { ChatView } from './chat-view';
import { closeChatSearch } from './search/open-search';

/**
 * Focuses the composer once the current changes have rendered. Closes the search, which hides it. A sheet on
 * top keeps the focus.
 */
export function focusComposer(view: ChatView) {
  if (view.store.getState().search) closeChatSearch(view);
  const focus = () => {
    if (!view.store.getState().sheet) view.composer?.focus();
  };
  afterNextFrame(focus);
}
