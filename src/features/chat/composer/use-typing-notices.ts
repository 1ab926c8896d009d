import { useEffect, useEffectEvent, useRef } from 'react';
import { notifyTypingStart, notifyTypingStop } from '@/session/realtime';
import { useDraftStore } from '@/store/draft-store';
import { useMessageStore } from '@/store/message-store';
import { useChatView } from '../contract';
import { draftPlace } from '../threads/choose-topic';

/** Keeps the draft and lets the others see that somebody writes. */
export function useDraftAndTyping(keepsDraft: boolean) {
  const view = useChatView();
  const { chatId } = view;
  const wasBlank = useRef(true);

  const report = (markup: string) => {
    const isBlank = markup.trim() === '';
    if (keepsDraft) useDraftStore.getState().setDraft(draftPlace(view), isBlank ? '' : markup);
    if (view.store.getState().detail?.type === 'system') return; // nobody else writes there
    if (!isBlank) {
      useMessageStore.getState().prepareToSend(chatId);
      notifyTypingStart(chatId);
    } else if (!wasBlank.current) {
      notifyTypingStop(chatId);
    }
    wasBlank.current = isBlank;
  };
  const stop = useEffectEvent(() => {
    if (!wasBlank.current) notifyTypingStop(chatId);
  });
  useEffect(() => () => stop(), []);
  return report;
}
