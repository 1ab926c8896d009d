import { createAccountCheck } from '@/core/current-account';
import { parseAttachmentMessage } from '@/model/message-content';
import type { ScheduledMessageSentEvent } from '@/model/server-events';
import { getAppState } from '@/platform/app-state';
import { hasPresentedNotificationForMessage, notifyNewMessage } from '@/session/notifications';
import { getMessageViews } from '@/storage/messages';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useMessageStore } from '@/store/message-store';

const MAX_ATTEMPTS = 4;
const RETRY_MS = 500;

/** Notifies the author that a scheduled message was sent, if they are looking at something else. */
export async function notifyScheduledSentInApp(
  { conversationId, messageId }: ScheduledMessageSentEvent,
  caption: string | undefined,
): Promise<void> {
  const isSameAccount = createAccountCheck();
  if (!isSameAccount() || getAppState() !== 'active') return;
  if (useMessageStore.getState().activeConversationId === conversationId) return;
  const { conversations, secretIds } = useConversationListStore.getState();
  // A hidden chat is never named outside its own list.
  if (secretIds.has(conversationId)) return;
  const chat = conversations.find((other) => other.conversationId === conversationId);
  const isGroup = chat?.type === 'group';
  const name = isGroup
    ? chat.decryptedTitle || chat.title
    : chat?.participantDisplayName || chat?.participantUsername;
  const body = caption || (await waitForCaption(messageId)) || 'Сообщение отправлено';
  if (await hasPresentedNotificationForMessage(conversationId, messageId)) return;
  if (!isSameAccount()) return;
  await notifyNewMessage({
    title: getTitle(name, isGroup),
    body,
    conversationId,
    messageId,
    conversationType: isGroup ? 'GROUP' : 'DIRECT',
    groupTitle: isGroup ? name || null : null,
  });
}

function getTitle(name: string | null | undefined, isGroup: boolean): string {
  if (!name) return 'Отложенное сообщение отправлено';
  return isGroup ? `Отложенное сообщение в «${name}»` : `Отложенное сообщение для ${name}`;
}

/** Waits for the message itself, which arrives at about the same time. */
async function waitForCaption(messageId: string): Promise<string | null> {
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
    const view = (await getMessageViews([messageId])).get(messageId);
    if (view?.decodeStatus === 'decoded' && view.renderText) {
      const { caption, attachments } = parseAttachmentMessage(view.renderText);
      if (caption || attachments.length > 0) return caption || 'Вложение';
    }
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
  }
  return null;
}
