import { useEffect } from 'react';
import { onMessagesRemoved } from '@/store/removed-messages';
import {
  type ChatSearch,
  type ChatViewState,
  type ReplyTarget,
  useChatState,
  useChatView,
} from '../chat-view';
import { DELETED_TEXT } from '../rows/row-text';

/** Returns the messages displayed outside the timeline, which handles its own. */
function getDisplayedIds({ replyTarget, search }: ChatViewState): string[] {
  const matchIds = search?.matches.map(({ messageId }) => messageId) ?? [];
  return replyTarget ? [...matchIds, replyTarget.messageId] : matchIds;
}

/** Removes deleted messages from the search matches, and their text from the reply in the composer. */
export function useRemoveDeletedMessages() {
  const view = useChatView();
  const replyToId = useChatState(({ replyTarget }) => replyTarget?.messageId);
  const matches = useChatState(({ search }) => search?.matches);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a message that was just added may already be deleted
  useEffect(
    () =>
      onMessagesRemoved(
        view.chatId,
        () => getDisplayedIds(view.store.getState()),
        (deletedIds) =>
          view.store.setState(({ replyTarget, search }) => ({
            replyTarget: replyTarget && updateReplyTarget(replyTarget, deletedIds),
            search: search && removeFromSearch(search, deletedIds),
          })),
      ),
    [view, replyToId, matches],
  );
}

function updateReplyTarget(target: ReplyTarget, deletedIds: ReadonlySet<string>): ReplyTarget {
  if (!deletedIds.has(target.messageId) || target.preview === DELETED_TEXT) return target;
  return { ...target, preview: DELETED_TEXT, quoted: false, quote: null };
}

/** Keeps displaying the same match, unless it is the deleted one. */
export function removeFromSearch(search: ChatSearch, deletedIds: ReadonlySet<string>): ChatSearch {
  const isRemaining = ({ messageId }: { messageId: string }) => !deletedIds.has(messageId);
  const matches = search.matches.filter(isRemaining);
  if (matches.length === search.matches.length) return search;
  const remainingBefore = search.matches.slice(0, search.activeIndex).filter(isRemaining).length;
  return { ...search, matches, activeIndex: Math.max(0, Math.min(remainingBefore, matches.length - 1)) };
}
