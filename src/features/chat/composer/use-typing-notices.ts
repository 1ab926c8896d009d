import { useEffect, useEffectEvent, useRef } from 'react';
import { notifyTypingStart, notifyTypingStop } from '@/session/realtime';
import { useDraftStore } from '@/store/draft-store';
import { useChatView } from '../contract';

/** Keeps the draft and lets the others see that somebody writes. */
export function useDraftAndTyping(keepsDraft: boolean) {
  const { chatId } = useChatView();
  const wasBlank = useRef(true);

  const report = (markup: string) => {
    const isBlank = markup.trim() === '';
    if (keepsDraft) useDraftStore.getState().setDraft(chatId, isBlank ? '' : markup);
    if (!isBlank) notifyTypingStart(chatId);
    else if (!wasBlank.current) notifyTypingStop(chatId);
    wasBlank.current = isBlank;
  };
  const stop = useEffectEvent(() => {
    if (!wasBlank.current) notifyTypingStop(chatId);
  });
  useEffect(() => () => stop(), []);
  return report;
}
