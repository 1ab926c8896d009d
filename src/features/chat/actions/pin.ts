import { pinMessage, unpinAllMessages, unpinMessage } from '@/api/conversations-api';
import { isDecoyMode, ownUserId } from '@/core/current-account';
import type { PinnedMessage } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { reasonInBrackets } from '@/session/request-errors';
import type { ChatView } from '../chat-view';
import { closeMessageMenu } from './open-menu';

// The list of pins changes once the server has accepted the request. Decoy chats have no server.

const sendUnlessDecoy = async (request: () => Promise<unknown>) => isDecoyMode() || request();

export function isPinned(view: ChatView, row: MessageRow): boolean {
  const pins = view.store.getState().detail?.pinnedMessages ?? [];
  return pins.some(({ messageId }) => messageId === row.messageId);
}

export async function togglePin(view: ChatView, row: MessageRow): Promise<void> {
  closeMessageMenu(view);
  if (!row.messageId) return;
  await (isPinned(view, row) ? unpin : pin)(view, row.messageId);
}

async function pin(view: ChatView, messageId: string) {
  try {
    await sendUnlessDecoy(() => pinMessage(view.chatId, messageId));
  } catch (error) {
    view.store.setState({ errorLine: `Не удалось закрепить сообщение${reasonInBrackets(error)}` });
    return;
  }
  const pinnedAt = new Date().toISOString();
  const entry = { messageId, pinnedAt, pinnedBy: ownUserId() ?? '', previewText: null };
  setPins(view, (pins) => [entry, ...withoutPin(pins, messageId)]);
}

export async function unpin(view: ChatView, messageId: string): Promise<void> {
  view.store.setState({ errorLine: null });
  try {
    await sendUnlessDecoy(() => unpinMessage(view.chatId, messageId));
    setPins(view, (pins) => withoutPin(pins, messageId));
  } catch {
    view.store.setState({ errorLine: 'Не удалось открепить сообщение' });
  }
}

/** Returns false if the server refused or could not be reached. */
export async function unpinAll(view: ChatView): Promise<boolean> {
  view.store.setState({ errorLine: null });
  try {
    await sendUnlessDecoy(() => unpinAllMessages(view.chatId));
    setPins(view, () => []);
    return true;
  } catch {
    view.store.setState({ errorLine: 'Не удалось открепить все сообщения' });
    return false;
  }
}

export function setPins(view: ChatView, change: (pins: PinnedMessage[]) => PinnedMessage[]) {
  view.store.setState(({ detail }) => ({
    detail: detail && { ...detail, pinnedMessages: change(detail.pinnedMessages ?? []) },
  }));
}

const withoutPin = (pins: PinnedMessage[], messageId: string) =>
  pins.filter((entry) => entry.messageId !== messageId);
