import { perAccount } from '@/core/account-store';
import { contextOfRecord } from '@/messaging/chat-context';
import { getLocalConversation } from '@/storage/conversations';
import { useMessageStore } from '@/store/message-store';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('tail-prefetch');

const accountRefreshes = perAccount(() => new Map<string, Promise<void>>());

/** Refreshes the newest page of a chat. Each chat has one refresh at a time. Never rejects. */
export function prefetchConversationTail(conversationId: string): Promise<void> {
  const refreshes = accountRefreshes();
  const current = refreshes.get(conversationId);
  if (current) return current;
  const refresh = refreshTail(conversationId)
    .catch((error) => log('refreshing a chat failed', { error: String(error) }))
    .finally(() => refreshes.delete(conversationId));
  refreshes.set(conversationId, refresh);
  return refresh;
}

async function refreshTail(conversationId: string): Promise<void> {
  const chat = await getLocalConversation(conversationId);
  if (chat) await useMessageStore.getState().refreshConversationPreview(contextOfRecord(chat));
}
