import { canPostInChannel } from '@/features/groups/channel-rights';
import { kindAllows } from '@/model/message-content';
import type { ConversationDetail } from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import type { MessageRow } from '@/model/types/timeline';
import { useBlockedUsersStore, useIsBlocked } from '@/store/blocked-users-store';
import { canWriteInTopic, useGroupTopicsStore } from '@/store/group-topics-store';
import { type ChatView, useChatState, useChatView } from '../chat-view';
import { getThreadForNewMessage } from '../threads/choose-topic';

/**
 * Why the user cannot write in a chat. With `notices`, owners and admins of a space can still post
 * announcements.
 */
export type WriteRestriction =
  'notices' | 'read-only' | 'account deleted' | 'blocked' | 'banned' | 'topic closed';

/** Returns the other person of a direct chat, who can be blocked. */
export const getOtherPerson = (detail: ConversationDetail | null): UserSummary | null =>
  (detail?.type === 'direct' && !detail.isSaved && detail.participant) || null;

/** Anyone can read a closed topic, but only group admins and its creator can write in it. */
function isTopicClosed(view: ChatView): boolean {
  const openTopicId = getThreadForNewMessage(view);
  const topic = useGroupTopicsStore.getState().byChat[view.chatId]?.find(({ id }) => id === openTopicId);
  return topic != null && !canWriteInTopic(view.store.getState().detail, topic);
}

function getWriteRestriction(
  detail: ConversationDetail | null,
  hasBlocked: boolean,
  isInClosedTopic: boolean,
): WriteRestriction | null {
  if (detail?.type === 'system') return 'notices';
  if (detail?.isChannel && !canPostInChannel(detail.myRole)) return 'read-only';
  if (getOtherPerson(detail)?.readinessReason === 'DELETED') return 'account deleted';
  if (hasBlocked) return 'blocked';
  if (detail?.isBanned) return 'banned';
  return isInClosedTopic ? 'topic closed' : null;
}

export function useWriteRestriction(): WriteRestriction | null {
  const view = useChatView();
  const detail = useChatState((state) => state.detail);
  const hasBlocked = useIsBlocked(getOtherPerson(detail)?.id);
  const isInClosedTopic = useGroupTopicsStore(() => isTopicClosed(view));
  return getWriteRestriction(detail, hasBlocked, isInClosedTopic);
}

export const useCanReply = (row: MessageRow): boolean =>
  useWriteRestriction() === null && kindAllows(row).quote;

/** For event handlers, like `canReply`; components use the hooks above. */
export function canWrite(view: ChatView): boolean {
  const { detail } = view.store.getState();
  const hasBlocked = useBlockedUsersStore.getState().ids.has(getOtherPerson(detail)?.id ?? '');
  return getWriteRestriction(detail, hasBlocked, isTopicClosed(view)) === null;
}

export const canReply = (view: ChatView, row: MessageRow): boolean => kindAllows(row).quote && canWrite(view);
