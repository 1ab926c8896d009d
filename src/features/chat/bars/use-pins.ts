import { useEffect, useEffectEvent, useState } from 'react';
import { previewOf } from '@/model/graphemes';
import type { PinnedMessage } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { onPinChanged } from '@/session/realtime-events';
import { setLocalConversationPins } from '@/storage/conversations';
import { onLocalMessagesChanged } from '@/storage/messages';
import type { LocalMessagesChange } from '@/storage/types';
import { loadReplyOriginals, useMessageStore } from '@/store/message-store';
import { setPins } from '../actions/pin';
import { useChatState, useChatView } from '../chat-view';
import { plainTextOf } from '../rows/row-text';

const NO_PINS: PinnedMessage[] = [];

export interface Pin {
  messageId: string;
  /** A single line, never empty. */
  preview: string;
}

/** Empty for messages with attachments only. */
function getPinText(row: MessageRow): string {
  if (row.isDeleted) return 'Сообщение удалено';
  return row.decodeStatus === 'decoded' ? previewOf(plainTextOf(row)) : 'Сообщение';
}

const toOneLine = (text: string | null | undefined) => text?.replace(/\s+/g, ' ').trim() || '…';

/**
 * Updates the pins when others change them or delete the history, even while something else replaces the
 * banner.
 */
export function usePinUpdates() {
  const view = useChatView();
  useEffect(
    () =>
      onLocalMessagesChanged((change) => {
        const isCleared = change.conversationIds?.includes(view.chatId) && change.areCleared;
        if (isCleared) setPins(view, () => []);
      }),
    [view],
  );
  useEffect(
    () =>
      onPinChanged(({ conversationId, pinnedMessages }) => {
        if (conversationId === view.chatId) setPins(view, () => pinnedMessages.map(withoutPreview));
      }),
    [view],
  );
}

/** Returns the pinned messages of the open chat with their previews. */
export function usePins(): Pin[] {
  const view = useChatView();
  const { chatId } = view;
  const pinnedMessages = useChatState(({ detail }) => detail?.pinnedMessages) ?? NO_PINS;
  const rows = useMessageStore((state) => state.byConversation[chatId]?.rows);
  const [fetchedTexts, setFetchedTexts] = useState<Readonly<Record<string, string>>>({});

  const texts = pinnedMessages.map(({ messageId, previewText }) => {
    const row = rows?.find((candidate) => candidate.messageId === messageId);
    return row ? getPinText(row) : (fetchedTexts[messageId] ?? previewText);
  });
  // Pins outside the loaded history are looked up even if they have a saved preview, which may be outdated.
  const missingPin = pinnedMessages.find(
    ({ messageId }) =>
      fetchedTexts[messageId] === undefined && !rows?.some((candidate) => candidate.messageId === messageId),
  );
  const missingId = missingPin?.messageId;
  const savedPreview = missingPin?.previewText ?? null;
  const hasRows = rows !== undefined;
  useEffect(() => {
    if (!missingId || !hasRows) return;
    loadReplyOriginals(view.context(), [missingId])
      .then(([row]) => (row ? getPinText(row) : null))
      .catch(() => null)
      .then((text) =>
        setFetchedTexts((previous) => ({ ...previous, [missingId]: text ?? savedPreview ?? 'Сообщение' })),
      );
  }, [view, missingId, savedPreview, hasRows]);

  // The author may edit a pinned message that is not in the loaded history.
  const refreshChangedPins = useEffectEvent(async ({ messageIds = [] }: LocalMessagesChange) => {
    const changed = [...new Set(messageIds)].filter((id) => fetchedTexts[id] !== undefined);
    if (changed.length === 0) return;
    const changedRows = await loadReplyOriginals(view.context(), changed).catch(() => []);
    const updated = Object.fromEntries(changedRows.map((row) => [row.messageId, getPinText(row)]));
    setFetchedTexts((previous) => ({ ...previous, ...updated }));
  });
  useEffect(() => onLocalMessagesChanged(refreshChangedPins), []);

  // The saved previews are displayed the next time the chat opens, before anything is fetched.
  const serializedPins = JSON.stringify(
    pinnedMessages.map((pin, index) => ({ ...pin, previewText: texts[index] ?? null })),
  );
  const hasDetail = useChatState(({ detail }) => detail !== null);
  useEffect(() => {
    if (!hasDetail) return;
    // A failure is harmless: the pins reload with the chat details.
    setLocalConversationPins(chatId, JSON.parse(serializedPins)).catch(() => {});
  }, [chatId, serializedPins, hasDetail]);

  return pinnedMessages.map(({ messageId }, index) => ({ messageId, preview: toOneLine(texts[index]) }));
}

const withoutPreview = (pin: { messageId: string; pinnedAt: string; pinnedBy: string | null }) => ({
  ...pin,
  pinnedBy: pin.pinnedBy ?? '',
  previewText: null,
});
