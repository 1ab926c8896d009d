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
function shownIds({ replyTarget, search }: ChatViewState): string[] {
  const found = search?.matches.map(({ messageId }) => messageId) ?? [];
  return replyTarget ? [...found, replyTarget.messageId] : found;
}

/** Removes deleted messages from the search matches, and their text from the reply in the composer. */
export function useRemoveDeletedMessages() {
  const view = useChatView();
  const answeredId = useChatState(({ replyTarget }) => replyTarget?.messageId);
  const matches = useChatState(({ search }) => search?.matches);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a message that was just added may already be deleted
  useEffect(
    () =>
      onMessagesRemoved(
        view.chatId,
        () => shownIds(view.store.getState()),
        (goneIds) =>
          view.store.setState(({ replyTarget, search }) => ({
            replyTarget: replyTarget && answerWithout(replyTarget, goneIds),
            search: search && removeFromSearch(search, goneIds),
          })),
      ),
    [view, answeredId, matches],
  );
}

function answerWithout(target: ReplyTarget, goneIds: ReadonlySet<string>): ReplyTarget {
  if (!goneIds.has(target.messageId) || target.preview === DELETED_TEXT) return target;
  return { ...target, preview: DELETED_TEXT, quoted: false, quote: null };
}

/** Keeps displaying the same match, unless it is the deleted one. */
export function removeFromSearch(search: ChatSearch, goneIds: ReadonlySet<string>): ChatSearch {
  const isLeft = ({ messageId }: { messageId: string }) => !goneIds.has(messageId);
  const matches = search.matches.filter(isLeft);
  if (matches.length === search.matches.length) return search;
  const place = search.matches.slice(0, search.active).filter(isLeft).length;
  return { ...search, matches, active: Math.max(0, Math.min(place, matches.length - 1)) };
}
