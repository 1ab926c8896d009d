import { useEffect, useEffectEvent, useRef } from 'react';
import { notifyTypingStart, notifyTypingStop } from '@/session/realtime';
import { useDraftStore } from '@/store/draft-store';
import { noteHiddenChatsActivity } from '@/store/hidden-chats-store';
import { useMessageStore } from '@/store/message-store';
import { useChatView } from '../chat-view';
import { getDraftKey } from '../threads/choose-topic';
import type { ComposerDocument } from './composer-document';

/** Updates the composer when the draft of a deleted topic moves to the open general thread. */
export function useDraftsOfDeletedTopics(message: ComposerDocument, savesDraft: boolean) {
  const view = useChatView();
  useEffect(() => {
    if (!savesDraft) return;
    return useDraftStore.subscribe((state, previous) => {
      const draftKey = getDraftKey(view);
      const draft = state.draftsByConversation[draftKey];
      const hasChanged = draft !== previous.draftsByConversation[draftKey];
      if (draft && hasChanged && draft !== message.markup) message.replace(draft);
    });
  }, [view, message, savesDraft]);
}

/** Saves the draft, and notifies the others that the user is typing. */
export function useDraftAndTyping(savesDraft: boolean) {
  const view = useChatView();
  const { chatId } = view;
  const wasBlank = useRef(true);

  const reportText = (markup: string) => {
    noteHiddenChatsActivity(); // typing on a phone's keyboard is not input to the app's window
    const isBlank = markup.trim() === '';
    if (savesDraft) useDraftStore.getState().setDraft(getDraftKey(view), isBlank ? '' : markup);
    if (view.store.getState().detail?.type === 'system') return; // no one else writes there
    if (!isBlank) {
      useMessageStore.getState().prepareToSend(chatId);
      notifyTypingStart(chatId);
    } else if (!wasBlank.current) {
      notifyTypingStop(chatId);
    }
    wasBlank.current = isBlank;
  };
  const stopTyping = useEffectEvent(() => {
    if (!wasBlank.current) notifyTypingStop(chatId);
  });
  useEffect(() => () => stopTyping(), []);
  return reportText;
}
