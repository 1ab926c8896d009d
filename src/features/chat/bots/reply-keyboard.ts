import { useEffect } from 'react';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { type CachedReplyKeyboard, useReplyKeyboardStore } from '@/store/reply-keyboard-store';
import { useChatState, useChatView } from '../chat-view';

/** Finds the message whose keyboard is active. Null if none is, undefined if the rows cannot tell. */
export function findReplyKeyboardRow(rows: readonly MessageRow[]): MessageRow | null | undefined {
  let hasAnswered = false;
  for (const row of rows) {
    hasAnswered ||= row.isOwn;
    const { reply, removeReply } = (!row.isOwn && !row.isDeleted && row.botMarkup) || {};
    if (removeReply || (reply?.oneTime && hasAnswered)) return null;
    if (reply) return row;
  }
}

/** Rows that do not reach the newest message cannot tell which keyboard is active. */
const decide = (timeline: ConversationTimeline | undefined) =>
  timeline?.hasMoreNewer ? undefined : findReplyKeyboardRow(timeline?.rows ?? []);

export function useReplyKeyboard(): CachedReplyKeyboard | null {
  const { chatId } = useChatView();
  const isBotChat = useChatState(({ detail }) => Boolean(detail?.participant?.isBot));
  const row = useMessageStore(({ byConversation }) =>
    isBotChat ? decide(byConversation[chatId]) : undefined,
  );
  const cached = useReplyKeyboardStore(({ byChat }) => byChat[chatId]) ?? null;
  const keyboard = row?.botMarkup?.reply;
  const decided = row && keyboard ? { key: row.messageId ?? row.key, keyboard } : null;
  const isDecided = row !== undefined;
  const decidedKey = decided?.key;
  const cachedKey = cached?.key;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key identifies the keyboard
  useEffect(() => {
    if (isDecided) useReplyKeyboardStore.getState().rememberReplyKeyboard(chatId, decided);
  }, [chatId, isDecided, decidedKey, cachedKey]);
  if (!isBotChat) return null;
  return isDecided ? decided : cached;
}
