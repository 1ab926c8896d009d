import { router } from 'expo-router';
import { originalAuthorId } from '@/model/forward-item';
import type { SharedMediaEntry } from '@/model/types/groups';
import { readStoredMessages } from '@/storage/messages';
import { useSharedMediaSelection } from '@/store/shared-media-selection';
import { openForward } from './open-forward';

export function goToSharedMessage({ conversationId, messageId }: SharedMediaEntry, wide: boolean) {
  useSharedMediaSelection.getState().clear();
  // The chat may already show this message: a new timestamp makes it jump again.
  const params = { chatId: conversationId, messageId, jumpAt: String(Date.now()) };
  const route = { pathname: '/chats/[chatId]' as const, params };
  if (wide) router.push(route);
  else router.dismissTo(route);
}

export async function forwardSharedItems(entries: SharedMediaEntry[]) {
  const messages = await readStoredMessages(entries.map(({ messageId }) => messageId)).catch(() => null);
  const oldestFirst = [...entries].sort((a, b) => (a.createdAt < b.createdAt ? -1 : 1));
  const items = oldestFirst.flatMap(({ messageId, attachment, text, url, senderId }) => {
    const message = messages?.get(messageId);
    const authorId = (message && originalAuthorId(message)) ?? senderId;
    const sender = authorId ? { senderId: authorId } : null;
    if (attachment) return { text: '', ...sender, attachments: [attachment] };
    return text || url ? { text: text || url!, ...sender } : [];
  });
  if (items.length === 0) return;
  useSharedMediaSelection.getState().clear();
  openForward(items);
}
