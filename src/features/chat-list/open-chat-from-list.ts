import { openChatScreen, openOrDraftDirectChat } from '@/features/navigation/open-chat';
import { getReadinessText } from '@/model/people';
import type { UserSummary } from '@/model/types/people';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { useSpacesStore } from '@/store/spaces-store';
import { toast } from '@/store/toast';
import { useWidePaneStore } from '@/ui/wide-layout';

/** Opens a chat next to the list in wide windows, and on top of it in narrow ones. */
export function openChatFromList(conversationId: string, wide: boolean, messageId?: string) {
  if (wide) useWidePaneStore.getState().select(conversationId, messageId);
  else void openChatScreen(conversationId, { messageId });
}

/** Opens or creates a direct chat, by default in the active space. Returns false if that is impossible. */
export async function openDirectChat(user: UserSummary, spaceId?: string | null): Promise<boolean> {
  if (!user.messagingReady) {
    toast(getReadinessText(user.readinessReason ?? '') || 'Этот пользователь пока недоступен для сообщений');
    return false;
  }
  const targetSpaceId = spaceId === undefined ? useSpacesStore.getState().activeSpaceId : spaceId;
  try {
    await openOrDraftDirectChat(user.id, targetSpaceId ?? LEGACY_SPACE_ID);
    return true;
  } catch {
    toast('Не удалось открыть чат');
    return false;
  }
}
