import { createAccountStore } from '@/core/account-store';
import { retainStagedFiles } from '@/features/media/picking/retained-files';
import { addStagedFiles } from '@/features/media/picking/staged-files';
import { onInboxApplied } from '@/messaging/inbox-sync';
import { useBotThreadsStore } from '@/store/bot-threads-store';
import { isDraftKeyIn, onDraftCleared } from '@/store/draft-store';
import { topicKeyOf, useGroupTopicsStore } from '@/store/group-topics-store';
import type { ChatView, ChatViewState } from '../chat-view';

type ComposerState = Pick<ChatViewState, 'replyTarget' | 'editTarget' | 'staged'>;
type ByPlace = Readonly<Record<string, ComposerState>>;

const NOTHING: ComposerState = { replyTarget: null, editTarget: null, staged: [] };

/**
 * Unsent replies, edits and attached files, by the place of their draft, for as long as the app runs.
 * Reloading the page loses only the files, because their URLs end with it.
 */
const useComposerStateStore = createAccountStore<{ byPlace: ByPlace; words: ByPlace }>(
  () => ({ byPlace: {}, words: {} }),
  { keep: ['byPlace', 'words'], reload: { name: 'unfinished', fields: ['words'] } },
);

export function getComposerState(place: string): ComposerState {
  const { byPlace, words } = useComposerStateStore.getState();
  return byPlace[place] ?? words[place] ?? NOTHING;
}

export const isSameComposerState = (one: ComposerState, other: ComposerState) =>
  one.replyTarget === other.replyTarget && one.editTarget === other.editTarget && one.staged === other.staged;

export function saveComposerState(place: string, { replyTarget, editTarget, staged }: ComposerState) {
  const now = { replyTarget, editTarget, staged };
  if (isSameComposerState(getComposerState(place), now)) return;
  retainStagedFiles(place, [...staged, ...(editTarget?.staged ?? [])]);
  const withoutFiles = { replyTarget, editTarget: editTarget && { ...editTarget, staged: [] }, staged: [] };
  useComposerStateStore.setState(({ byPlace, words }) => ({
    byPlace: replaced(byPlace, place, now),
    words: replaced(words, place, withoutFiles),
  }));
}

function replaced(byPlace: ByPlace, place: string, now: ComposerState): ByPlace {
  const { [place]: _former, ...others } = byPlace;
  const isOver = !now.replyTarget && !now.editTarget && now.staged.length === 0;
  return isOver ? others : { ...others, [place]: now };
}

/** For deleted chats: their unsent files would make the browser ask before it closes the page. */
function forget(chatId: string) {
  const { byPlace, words } = useComposerStateStore.getState();
  for (const place of Object.keys({ ...words, ...byPlace })) {
    if (isDraftKeyIn(place, chatId)) saveComposerState(place, NOTHING);
  }
}
onDraftCleared(forget);
onInboxApplied((_changedIds, removedIds) => removedIds.forEach(forget)); // removed from a group

/** Restores the unfinished work of a place in the view: the chat, or the topic being displayed. */
export function restoreComposerState(view: ChatView, place: string) {
  moveDraftsOfRemovedTopics(view.chatId);
  view.place = place;
  const begun = getComposerState(place);
  if (!isSameComposerState(begun, view.store.getState())) view.store.setState(begun);
}

/** Moves the unfinished work of deleted topics to the general thread, like their drafts. */
function moveDraftsOfRemovedTopics(chatId: string) {
  const topics =
    useGroupTopicsStore.getState().byChat[chatId] ?? useBotThreadsStore.getState().byChat[chatId];
  if (!topics) return;
  const { byPlace, words } = useComposerStateStore.getState();
  for (const place of Object.keys({ ...words, ...byPlace })) {
    if (!place.startsWith(`${chatId}/`) || topicKeyOf(place.slice(chatId.length + 1), topics)) continue;
    const begun = getComposerState(place);
    const there = getComposerState(chatId);
    saveComposerState(chatId, {
      replyTarget: there.replyTarget ?? begun.replyTarget,
      editTarget: there.editTarget ?? begun.editTarget,
      staged: addStagedFiles(there.staged, begun.staged),
    });
    saveComposerState(place, NOTHING);
  }
}
