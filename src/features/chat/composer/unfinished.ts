import { createAccountStore } from '@/core/account-store';
import { withStaged } from '@/features/media/picking/staged';
import { keepWaitingFiles } from '@/features/media/picking/waiting-files';
import { onInboxApplied } from '@/messaging/inbox-sync';
import { useBotThreadsStore } from '@/store/bot-threads-store';
import { isIn, onDraftCleared } from '@/store/draft-store';
import { topicKeyOf, useGroupTopicsStore } from '@/store/group-topics-store';
import type { ChatView, ChatViewState } from '../contract';

type Unfinished = Pick<ChatViewState, 'replyTarget' | 'editTarget' | 'staged'>;
type ByPlace = Readonly<Record<string, Unfinished>>;

const NOTHING: Unfinished = { replyTarget: null, editTarget: null, staged: [] };

/**
 * Unsent replies, edits and attached files, by the place of their draft, for as long as the app runs.
 * Reloading the page loses only the files, because their URLs end with it.
 */
const useUnfinishedStore = createAccountStore<{ byPlace: ByPlace; words: ByPlace }>(
  () => ({ byPlace: {}, words: {} }),
  { keep: ['byPlace', 'words'], reload: { name: 'unfinished', fields: ['words'] } },
);

export function unfinishedIn(place: string): Unfinished {
  const { byPlace, words } = useUnfinishedStore.getState();
  return byPlace[place] ?? words[place] ?? NOTHING;
}

export const isSameUnfinished = (one: Unfinished, other: Unfinished) =>
  one.replyTarget === other.replyTarget && one.editTarget === other.editTarget && one.staged === other.staged;

export function keepUnfinished(place: string, { replyTarget, editTarget, staged }: Unfinished) {
  const now = { replyTarget, editTarget, staged };
  if (isSameUnfinished(unfinishedIn(place), now)) return;
  keepWaitingFiles(place, [...staged, ...(editTarget?.staged ?? [])]);
  const withoutFiles = { replyTarget, editTarget: editTarget && { ...editTarget, staged: [] }, staged: [] };
  useUnfinishedStore.setState(({ byPlace, words }) => ({
    byPlace: replaced(byPlace, place, now),
    words: replaced(words, place, withoutFiles),
  }));
}

function replaced(byPlace: ByPlace, place: string, now: Unfinished): ByPlace {
  const { [place]: _former, ...others } = byPlace;
  const isOver = !now.replyTarget && !now.editTarget && now.staged.length === 0;
  return isOver ? others : { ...others, [place]: now };
}

/** For deleted chats: their unsent files would make the browser ask before it closes the page. */
function forget(chatId: string) {
  const { byPlace, words } = useUnfinishedStore.getState();
  for (const place of Object.keys({ ...words, ...byPlace })) {
    if (isIn(place, chatId)) keepUnfinished(place, NOTHING);
  }
}
onDraftCleared(forget);
onInboxApplied((_changedIds, removedIds) => removedIds.forEach(forget)); // removed from a group

/** Restores the unfinished work of a place in the view: the chat, or the topic being displayed. */
export function showUnfinished(view: ChatView, place: string) {
  leaveTopics(view.chatId);
  view.place = place;
  const begun = unfinishedIn(place);
  if (!isSameUnfinished(begun, view.store.getState())) view.store.setState(begun);
}

/** Moves the unfinished work of deleted topics to the general thread, like their drafts. */
function leaveTopics(chatId: string) {
  const topics =
    useGroupTopicsStore.getState().byChat[chatId] ?? useBotThreadsStore.getState().byChat[chatId];
  if (!topics) return;
  const { byPlace, words } = useUnfinishedStore.getState();
  for (const place of Object.keys({ ...words, ...byPlace })) {
    if (!place.startsWith(`${chatId}/`) || topicKeyOf(place.slice(chatId.length + 1), topics)) continue;
    const begun = unfinishedIn(place);
    const there = unfinishedIn(chatId);
    keepUnfinished(chatId, {
      replyTarget: there.replyTarget ?? begun.replyTarget,
      editTarget: there.editTarget ?? begun.editTarget,
      staged: withStaged(there.staged, begun.staged),
    });
    keepUnfinished(place, NOTHING);
  }
}
