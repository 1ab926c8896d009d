import { useEffect } from 'react';
import { onMessagesGone } from '@/store/gone-messages';
import {
  type ChatSearch,
  type ChatViewState,
  type ReplyTarget,
  useChatState,
  useChatView,
} from '../contract';
import { GONE_TEXT } from '../rows/row-text';

/** What the chat shows of messages beside the timeline, which follows them itself. */
function shownIds({ replyTarget, search }: ChatViewState): string[] {
  const found = search?.matches.map(({ messageId }) => messageId) ?? [];
  return replyTarget ? [...found, replyTarget.messageId] : found;
}

/** A deleted message can no longer be read above the answer that was begun, nor among what was found. */
export function useGoneMessages() {
  const view = useChatView();
  const answeredId = useChatState(({ replyTarget }) => replyTarget?.messageId);
  const matches = useChatState(({ search }) => search?.matches);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has just come there may be gone already
  useEffect(
    () =>
      onMessagesGone(
        view.chatId,
        () => shownIds(view.store.getState()),
        (goneIds) =>
          view.store.setState(({ replyTarget, search }) => ({
            replyTarget: replyTarget && answerWithout(replyTarget, goneIds),
            search: search && searchWithout(search, goneIds),
          })),
      ),
    [view, answeredId, matches],
  );
}

function answerWithout(target: ReplyTarget, goneIds: ReadonlySet<string>): ReplyTarget {
  if (!goneIds.has(target.messageId) || target.preview === GONE_TEXT) return target;
  return { ...target, preview: GONE_TEXT, quoted: false, quote: null };
}

/** The match that is shown stays the same, unless it is the one that goes. */
export function searchWithout(search: ChatSearch, goneIds: ReadonlySet<string>): ChatSearch {
  const isLeft = ({ messageId }: { messageId: string }) => !goneIds.has(messageId);
  const matches = search.matches.filter(isLeft);
  if (matches.length === search.matches.length) return search;
  const place = search.matches.slice(0, search.active).filter(isLeft).length;
  return { ...search, matches, active: Math.max(0, Math.min(place, matches.length - 1)) };
}
