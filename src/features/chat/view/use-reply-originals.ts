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
      const found = await loadReplyOriginals(view.context(), messageIds).catch(() => null);
      if (!found) return; // the quotes stay as they are
      const rowsById = new Map(found.map((row) => [row.messageId, row]));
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
    const { ids } = requested.current;
    const loaded = new Set(rows?.map(({ messageId }) => messageId));
    const originalIds = new Set(rows?.flatMap(({ replyToMessageId }) => replyToMessageId ?? []));
    const missing = [...originalIds].filter((id) => !loaded.has(id) && !ids.has(id));
    if (missing.length === 0) return;
    for (const id of missing) ids.add(id);
    void lookUp(missing);
  }, [view, lookUp, rows, isOnline]);

  useEffect(
    () =>
      onLocalMessagesChanged(({ messageIds = [] }) => {
        const { replyOriginals } = view.store.getState();
        const changed = [...new Set(messageIds)].filter((id) => replyOriginals[id]);
        if (changed.length > 0) void lookUp(changed);
      }),
    [view, lookUp],
  );
}
