import { useEffect, useState } from 'react';
import { previewOf } from '@/model/letters';
import type { PinnedMessage } from '@/model/types/chats';
import { isDecoyConversationId } from '@/session/decoy-data';
import { onPinChanged } from '@/session/realtime-events';
import { setLocalConversationPins } from '@/storage/conversations';
import { useAuthStore } from '@/store/auth-store';
import { loadStandaloneMessageRow, useMessageStore } from '@/store/message-store';
import { setPins } from '../actions/pin';
import { useChatState, useChatView } from '../contract';
import { quotedTextOf } from '../text/row-text';

const NO_PINS: PinnedMessage[] = [];

export interface Pin {
  messageId: string;
  /** One line, never empty. */
  preview: string;
}

const oneLine = (text: string | null | undefined) => text?.replace(/\s+/g, ' ').trim() || '…';

/** The pinned messages of the shown chat with what they say. */
export function usePins(): Pin[] {
  const view = useChatView();
  const { chatId } = view;
  const pinned = useChatState(({ detail }) => detail?.pinnedMessages) ?? NO_PINS;
  const rows = useMessageStore((state) => state.byConversation[chatId]?.rows);
  const [fetched, setFetched] = useState<Readonly<Record<string, string>>>({});

  useEffect(
    () =>
      onPinChanged(({ conversationId, pinnedMessages }) => {
        if (conversationId === chatId) setPins(view, () => pinnedMessages.map(withoutPreview));
      }),
    [chatId, view],
  );

  const texts = pinned.map(({ messageId, previewText }) => {
    const row = rows?.find((candidate) => candidate.messageId === messageId);
    return row ? previewOf(quotedTextOf(row)) : (fetched[messageId] ?? previewText);
  });
  const unknown = pinned.find((_, index) => texts[index] === null)?.messageId;
  useEffect(() => {
    if (!unknown || !rows) return;
    const ownId = useAuthStore.getState().user?.id ?? null;
    loadStandaloneMessageRow(chatId, unknown, ownId)
      .then((row) => (row ? previewOf(quotedTextOf(row)) : 'Сообщение'))
      .catch(() => 'Сообщение')
      .then((text) => setFetched((known) => ({ ...known, [unknown]: text })));
  }, [chatId, unknown, rows]);

  // The next opening shows them before anything is fetched.
  const kept = JSON.stringify(pinned.map((pin, index) => ({ ...pin, previewText: texts[index] ?? null })));
  const hasDetail = useChatState(({ detail }) => detail !== null);
  useEffect(() => {
    if (!hasDetail || isDecoyConversationId(chatId)) return;
    setLocalConversationPins(chatId, JSON.parse(kept)).catch(() => {}); // they come again with the detail
  }, [chatId, kept, hasDetail]);

  return pinned.map(({ messageId }, index) => ({ messageId, preview: oneLine(texts[index]) }));
}

const withoutPreview = (pin: { messageId: string; pinnedAt: string; pinnedBy: string | null }) => ({
  ...pin,
  pinnedBy: pin.pinnedBy ?? '',
  previewText: null,
});
