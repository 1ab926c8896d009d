import { pinMessage, unpinMessage } from '@/api/conversations-api';
import type { MessageRow } from '@/model/types/timeline';
import { ApiError } from '@/session/api-client';
import { useAuthStore } from '@/store/auth-store';
import type { ChatView } from '../contract';
import { closeMessageMenu } from './open-menu';

export function isPinned(view: ChatView, row: MessageRow): boolean {
  const pins = view.store.getState().detail?.pinnedMessages ?? [];
  return pins.some(({ messageId }) => messageId === row.messageId);
}

/** The list of pins changes once the server has accepted it. */
export async function togglePin(view: ChatView, row: MessageRow): Promise<void> {
  const { messageId } = row;
  closeMessageMenu(view);
  if (!messageId) return;
  const pinned = isPinned(view, row);
  try {
    await (pinned ? unpinMessage(view.chatId, messageId) : pinMessage(view.chatId, messageId));
  } catch (error) {
    view.store.setState({ errorLine: `Не удалось закрепить сообщение${reasonOf(error)}` });
    return;
  }
  const entry = {
    messageId,
    pinnedAt: new Date().toISOString(),
    pinnedBy: useAuthStore.getState().user?.id ?? '',
    previewText: null,
  };
  view.store.setState(({ detail }) => {
    const others = (detail?.pinnedMessages ?? []).filter((pin) => pin.messageId !== messageId);
    return { detail: detail && { ...detail, pinnedMessages: pinned ? others : [entry, ...others] } };
  });
}

function reasonOf(error: unknown): string {
  if (!(error instanceof ApiError))
    return error instanceof Error && error.message ? ` (${error.message})` : '';
  const { message } = (error.body ?? {}) as { message?: unknown };
  return ` (${error.status}${typeof message === 'string' ? `: ${message}` : ''})`;
}
