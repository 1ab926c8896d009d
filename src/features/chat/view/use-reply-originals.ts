import { useCallback, useEffect, useRef } from 'react';
import { onLocalMessagesChanged } from '@/storage/messages';
import { useConnectionStore } from '@/store/connection-store';
import { loadReplyOriginals, useMessageStore } from '@/store/message-store';
import { useChatView } from '../chat-view';

/** Looks up the originals of replies that are outside the loaded history, and follows their changes. */
export function useReplyOriginals() {
  const view = useChatView();
  const rows = useMessageStore((state) => state.byConversation[view.chatId]?.rows);
  const isOnline = useConnectionStore((state) => state.isOnline);
  const requested = useRef({ isOnline, ids: new Set<string>() });

  const lookUp = useCallback(
    async (messageIds: string[]) => {
      const foundRows = await loadReplyOriginals(view.context(), messageIds).catch(() => null);
      if (!foundRows) return; // the quotes stay as they are
      const rowsById = new Map(foundRows.map((row) => [row.messageId, row]));
      const originals = Object.fromEntries(messageIds.map((id) => [id, rowsById.get(id)]));
      view.store.setState(({ replyOriginals }) => ({ replyOriginals: { ...replyOriginals, ...originals } }));
    },
    [view],
  );

  useEffect(() => {
    if (requested.current.isOnline !== isOnline) {
      // Messages that are only on the server cannot be found offline: look for them again.
      const { replyOriginals } = view.store.getState();
      const foundIds = [...requested.current.ids].filter((id) => replyOriginals[id]);
      requested.current = { isOnline, ids: new Set(foundIds) };
    }
    const { ids: requestedIds } = requested.current;
    const loadedIds = new Set(rows?.map(({ messageId }) => messageId));
    const originalIds = new Set(rows?.flatMap(({ replyToMessageId }) => replyToMessageId ?? []));
    const missingIds = [...originalIds].filter((id) => !loadedIds.has(id) && !requestedIds.has(id));
    if (missingIds.length === 0) return;
    for (const id of missingIds) requestedIds.add(id);
    void lookUp(missingIds);
  }, [view, lookUp, rows, isOnline]);

  useEffect(
    () =>
      onLocalMessagesChanged(({ messageIds = [] }) => {
        const { replyOriginals } = view.store.getState();
        const changedIds = [...new Set(messageIds)].filter((id) => replyOriginals[id]);
        if (changedIds.length > 0) void lookUp(changedIds);
      }),
    [view, lookUp],
  );
}
