import { router } from 'expo-router';
import { openForward } from '@/features/chat-list/sharing/open-forward';
import type { MessageAttachment } from '@/model/contents/attachments';

/** A file or a link of a chat, as lists beside the chat show it. */
export interface SharedMediaEntry {
  /** The message's id, a colon, and the attachment's id or the link. */
  key: string;
  messageId: string;
  conversationId: string;
  senderId: string | null;
  createdAt: string;
  attachment?: MessageAttachment;
}

export function goToSharedMessage({ conversationId, messageId }: SharedMediaEntry, wide: boolean) {
  // The chat may show this very message: another time asks it to jump once more.
  const params = { chatId: conversationId, messageId, jumpAt: String(Date.now()) };
  const route = { pathname: '/chats/[chatId]' as const, params };
  if (wide) router.push(route);
  else router.dismissTo(route);
}

export function forwardSharedItems(entries: SharedMediaEntry[]) {
  const oldestFirst = [...entries].sort((a, b) => (a.createdAt < b.createdAt ? -1 : 1));
  openForward(
    oldestFirst.flatMap(({ attachment, senderId }) =>
      attachment ? { text: '', senderId: senderId ?? undefined, attachments: [attachment] } : [],
    ),
  );
}
