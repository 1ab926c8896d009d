import { triggerReactionEffect } from '@/features/emoji/reactions/effects';
import type { MessageRow } from '@/model/types/timeline';
import { recordReactionUsage } from '@/storage/reaction-usage';
import { useAuthStore } from '@/store/auth-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';

/** Returns the user's reaction to the message as a whole, or to one of its files. */
export function getOwnReaction({ reactions }: MessageRow, fileId: string | null = null): string | null {
  const ownId = useAuthStore.getState().user?.id;
  return (
    reactions.find(({ userId, attachmentId }) => userId === ownId && (attachmentId ?? null) === fileId)
      ?.emoji ?? null
  );
}

/** The same emoji again removes the reaction, another one replaces it. */
export async function toggleReaction(
  view: ChatView,
  row: MessageRow,
  emoji: string,
  fileId: string | null = null,
): Promise<void> {
  if (!row.messageId) return;
  const { setReaction, clearReaction } = useMessageStore.getState();
  try {
    if (getOwnReaction(row, fileId) === emoji) return await clearReaction(view.chatId, row.messageId, fileId);
    recordReactionUsage(emoji).catch(() => {}); // only affects which quick reactions are offered
    triggerReactionEffect(row.messageId, emoji, fileId ?? undefined);
    await setReaction(view.chatId, row.messageId, emoji, fileId);
  } catch {
    // The store has already restored the previous reactions.
  }
}
