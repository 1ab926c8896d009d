import { postSpaceAnnouncement } from '@/api/spaces-api';
import { AccountChangedError } from '@/core/current-account';
import { nonGlobalSpaceId } from '@/model/spaces';
import type { ConversationDetail } from '@/model/types/chats';
import type { Space } from '@/model/types/spaces';
import { ApiError } from '@/session/api-client';
import { useSpacesStore } from '@/store/spaces-store';
import { type ChatView, useChatState } from '../chat-view';

/** Returns the space whose notices this chat contains. No one can post announcements in the global space. */
const getNoticesSpaceId = (detail: ConversationDetail | null): string | null =>
  detail?.type === 'system' ? nonGlobalSpaceId(detail) : null;

const canAnnounceIn = (space: Space | undefined) => space?.myRole === 'OWNER' || space?.myRole === 'ADMIN';

/** Only owners and admins of a space can write to its notices. */
export function useCanAnnounce(): boolean {
  const spaceId = useChatState(({ detail }) => getNoticesSpaceId(detail));
  return useSpacesStore(({ spaces }) => canAnnounceIn(spaces.find(({ id }) => id === spaceId)));
}

export const isSpaceNotices = (view: ChatView) => getNoticesSpaceId(view.store.getState().detail) !== null;

const ONLY_ADMINS_ERROR = 'Отправлять уведомления могут только владелец и администраторы пространства';

/** Returns an error message, or null. */
export async function announce(view: ChatView, text: string): Promise<string | null> {
  const spaceId = getNoticesSpaceId(view.store.getState().detail);
  const space = useSpacesStore.getState().spaces.find(({ id }) => id === spaceId);
  if (!space || !canAnnounceIn(space)) return ONLY_ADMINS_ERROR;
  if (!text) return 'Введите текст уведомления после /noty';
  try {
    await postSpaceAnnouncement(space.id, text);
    return null;
  } catch (error) {
    if (error instanceof AccountChangedError) return null;
    if (error instanceof ApiError && error.status === 403) {
      void useSpacesStore.getState().refresh(); // the user is no longer an admin
      return ONLY_ADMINS_ERROR;
    }
    return 'Не удалось отправить уведомление — попробуйте ещё раз';
  }
}
