import { useEffect } from 'react';
import { useSteadyLayout } from '@/ui/steady-layout';
import { useChatState, useChatView } from '../contract';
import { endChatView } from './create-chat-view';

/** The other layout draws the chat anew: not while something is open or begun here. */
export function useSteadyChat() {
  const view = useChatView();
  const isBusy = useChatState(({ sheet, isRecording, search, selectedIds }) =>
    Boolean(sheet || isRecording || search || selectedIds),
  );
  useSteadyLayout(isBusy);
  useEffect(() => () => endChatView(view), [view]);
}
