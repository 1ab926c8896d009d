import { openChatScreen, openOrDraftDirectChat } from '@/features/navigation/open-chat';
import { getReadinessText } from '@/model/people';
import type { UserSummary } from '@/model/types/people';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { useSpacesStore } from '@/store/spaces-store';
import { toast } from '@/store/toast';
import { useWidePaneStore } from '@/ui/wide-layout';

/** Beside the list on a wide window, over it on a narrow one. */
export function openChatFromList(conversationId: string, wide: boolean, messageId?: string) {
  if (wide) useWidePaneStore.getState().select(conversationId, messageId);
  else void openChatScreen(conversationId, { messageId });
}

/** Opens the chat with somebody, or begins one. Without a space it is the active one. False when it cannot be. */
export async function openDirectChat(user: UserSummary, spaceId?: string | null): Promise<boolean> {
  if (!user.messagingReady) {
    toast(getReadinessText(user.readinessReason ?? '') || 'Этот пользователь пока недоступен для сообщений');
    return false;
  }
  const target = spaceId === undefined ? useSpacesStore.getState().activeSpaceId : spaceId;
  try {
    await openOrDraftDirectChat(user.id, target ?? LEGACY_SPACE_ID);
    return true;
  } catch {
    toast('Не удалось открыть чат');
    return false;
  }
}
