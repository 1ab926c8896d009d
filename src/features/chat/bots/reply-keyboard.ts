import { useEffect } from 'react';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { type CachedReplyKeyboard, useReplyKeyboardStore } from '@/store/reply-keyboard-store';
import { useChatState, useChatView } from '../chat-view';

/**
 * Finds the message whose keyboard is active. Null if none is, undefined if the rows cannot tell. The newest
 * row comes first.
 */
export function findReplyKeyboardRow(rows: readonly MessageRow[]): MessageRow | null | undefined {
  let hasReplied = false;
  for (const row of rows) {
    if (row.isOwn) hasReplied = true;
    if (row.isOwn || row.isDeleted || !row.botMarkup) continue;
    const { reply, removeReply } = row.botMarkup;
    if (removeReply || (reply?.oneTime && hasReplied)) return null;
    if (reply) return row;
  }
}

/** Rows that do not reach the newest message cannot tell which keyboard is active. */
const findActiveRow = (timeline: ConversationTimeline | undefined) =>
  timeline?.hasMoreNewer ? undefined : findReplyKeyboardRow(timeline?.rows ?? []);

export function useReplyKeyboard(): CachedReplyKeyboard | null {
  const { chatId } = useChatView();
  const isBotChat = useChatState(({ detail }) => Boolean(detail?.participant?.isBot));
  const row = useMessageStore(({ byConversation }) =>
    isBotChat ? findActiveRow(byConversation[chatId]) : undefined,
  );
  const cached = useReplyKeyboardStore(({ byChat }) => byChat[chatId]) ?? null;
  const keyboard = row?.botMarkup?.reply;
  const activeKeyboard = row && keyboard ? { key: row.messageId ?? row.key, keyboard } : null;
  const isResolved = row !== undefined;
  const activeKey = activeKeyboard?.key;
  const cachedKey = cached?.key;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key identifies the keyboard
  useEffect(() => {
    if (isResolved) useReplyKeyboardStore.getState().rememberReplyKeyboard(chatId, activeKeyboard);
  }, [chatId, isResolved, activeKey, cachedKey]);
  if (!isBotChat) return null;
  return isResolved ? activeKeyboard : cached;
}
