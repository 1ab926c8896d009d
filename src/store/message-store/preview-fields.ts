import { perAccountAndMode } from '@/core/account-store';
import { displayedCallOutcome } from '@/model/calls';
import { summarizeMessage } from '@/model/message-content';
import type { MessageRow } from '@/model/types/timeline';
import { advancePreviews, getLocalConversation } from '@/storage/conversations';
import { getMessageById } from '@/storage/messages';
import type { ConversationPreview, LocalMessageRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { createDevLogger } from '@/tools/dev-logger';
import { parseSystemNoticePayload } from './timeline/rows';
import type { DecodeResult, DecodeStatus } from './types';

const log = createDevLogger('message-store');

const LIST_REPAINT_DELAY_MS = 100;

export const previewTextOf = (text: string | null) => (text === null ? null : summarizeMessage(text));

/** A call notice is displayed as a call instead of its text. */
export function callPreviewFields(message: { systemNoticePayload: MessageRow['systemNoticePayload'] }) {
  const payload = message.systemNoticePayload;
  const isCall = payload?.type === 'CALL';
  const outcome = displayedCallOutcome(payload?.callOutcome, payload?.callDurationSeconds);
  return {
    previewKind: isCall ? 'call' : null,
    previewCallerId: isCall ? ((payload.callerUserId as string | undefined) ?? null) : null,
    previewCallOutcome: isCall ? (outcome ?? null) : null,
  };
}

export const previewFromMessage = (
  record: LocalMessageRecord,
  result: DecodeResult | undefined,
): ConversationPreview => ({
  conversationId: record.conversationId,
  sequence: record.sequence,
  createdAt: record.createdAt,
  senderId: record.senderId,
  previewText: previewTextOf(result?.renderText ?? null),
  previewStatus: result?.decodeStatus ?? 'pending',
  ...callPreviewFields({ systemNoticePayload: parseSystemNoticePayload(record) }),
});

/** Makes a message the last one of its chat in the list, unless the list has a newer one. */
export const advancePreview = (record: LocalMessageRecord, result: DecodeResult | undefined) =>
  advancePreviews([previewFromMessage(record, result)]);

/** Updates the chat list after the chat's last message was edited, or decrypted late. */
export async function refreshPreviewAfterEdit(
  conversationId: string,
  messageId: string,
  renderText: string | null,
  decodeStatus: DecodeStatus,
): Promise<void> {
  const [conversation, message] = await Promise.all([
    getLocalConversation(conversationId),
    getMessageById(messageId),
  ]);
  if (!message || message.sequence !== conversation?.lastMessageSequence) return;
  await advancePreview(message, { renderText, decodeStatus }); // a newer one may have arrived in the meantime
  await useConversationListStore.getState().refreshFromLocal([conversationId]);
}

const getRepaint = perAccountAndMode(
  () => ({ chatIds: new Set<string>(), timer: undefined as ReturnType<typeof setTimeout> | undefined }),
  ({ timer }) => clearTimeout(timer),
);

/** Debounces the chat list: it reads the chats again once per burst of messages. */
export function scheduleListRepaint(conversationId: string): void {
  const repaint = getRepaint();
  repaint.chatIds.add(conversationId);
  clearTimeout(repaint.timer);
  repaint.timer = setTimeout(() => {
    const chatIds = [...repaint.chatIds];
    repaint.chatIds.clear();
    useConversationListStore
      .getState()
      .refreshFromLocal(chatIds)
      .catch((error) => log('refreshing the chat list failed', { error }));
  }, LIST_REPAINT_DELAY_MS);
}
