import { triggerReactionEffect } from '@/features/emoji/reactions/effects';
import type { MessageRow } from '@/model/types/timeline';
import { recordReactionUsage } from '@/storage/reaction-usage';
import { useAuthStore } from '@/store/auth-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../contract';

export function ownReaction(row: MessageRow): string | null {
  const ownId = useAuthStore.getState().user?.id;
  return row.reactions.find(({ userId, attachmentId }) => userId === ownId && !attachmentId)?.emoji ?? null;
}

/** The same emoji again takes it back, another one replaces it. */
export async function toggleReaction(view: ChatView, row: MessageRow, emoji: string): Promise<void> {
  if (!row.messageId) return;
  const { setReaction, clearReaction } = useMessageStore.getState();
  try {
    if (ownReaction(row) === emoji) return await clearReaction(view.chatId, row.messageId);
    recordReactionUsage(emoji).catch(() => {}); // the quick row knows one use less
    triggerReactionEffect(row.messageId, emoji);
    await setReaction(view.chatId, row.messageId, emoji);
  } catch {
    // The store has put the earlier reactions back.
  }
}
