import { createAccountStore } from '@/core/account-store';
import { retainStagedFiles } from '@/features/media/picking/retained-files';
import { addStagedFiles } from '@/features/media/picking/staged-files';
import { onInboxApplied } from '@/messaging/inbox-sync';
import { useBotThreadsStore } from '@/store/bot-threads-store';
import { isDraftKeyIn, onDraftCleared } from '@/store/draft-store';
import { topicKeyOf, useGroupTopicsStore } from '@/store/group-topics-store';
import type { ChatView, ChatViewState } from '../chat-view';

type ComposerState = Pick<ChatViewState, 'replyTarget' | 'editTarget' | 'staged'>;
type ComposerStates = Readonly<Record<string, ComposerState>>;

const EMPTY_STATE: ComposerState = { replyTarget: null, editTarget: null, staged: [] };

/** Unsent replies, edits and attached files, by draft key, for as long as the app runs. */
interface ComposerStateStore {
  byDraftKey: ComposerStates;
  /** What survives a reload: `byDraftKey` without the files, whose URLs are no longer valid then. */
  words: ComposerStates;
}

const useComposerStateStore = createAccountStore<ComposerStateStore>(() => ({ byDraftKey: {}, words: {} }), {
  restoreAfterDecoyMode: ['byDraftKey', 'words'],
  restoreAfterReload: { name: 'unfinished', fields: ['words'] },
});

export function getComposerState(draftKey: string): ComposerState {
  const { byDraftKey, words } = useComposerStateStore.getState();
  return byDraftKey[draftKey] ?? words[draftKey] ?? EMPTY_STATE;
}

export const isSameComposerState = (a: ComposerState, b: ComposerState) =>
  a.replyTarget === b.replyTarget && a.editTarget === b.editTarget && a.staged === b.staged;

export function saveComposerState(draftKey: string, { replyTarget, editTarget, staged }: ComposerState) {
  const state = { replyTarget, editTarget, staged };
  if (isSameComposerState(getComposerState(draftKey), state)) return;
  retainStagedFiles(draftKey, [...staged, ...(editTarget?.staged ?? [])]);
  const withoutFiles = { replyTarget, editTarget: editTarget && { ...editTarget, staged: [] }, staged: [] };
  useComposerStateStore.setState(({ byDraftKey, words }) => ({
    byDraftKey: withState(byDraftKey, draftKey, state),
    words: withState(words, draftKey, withoutFiles),
  }));
}

function withState(states: ComposerStates, draftKey: string, state: ComposerState): ComposerStates {
  const { [draftKey]: _previous, ...others } = states;
  const isEmpty = !state.replyTarget && !state.editTarget && state.staged.length === 0;
  return isEmpty ? others : { ...others, [draftKey]: state };
}

/**
 * Called for deleted chats. Otherwise their unsent files would make the browser ask before closing the page.
 */
function clearComposerStates(chatId: string) {
  const { byDraftKey, words } = useComposerStateStore.getState();
  for (const draftKey of Object.keys({ ...words, ...byDraftKey })) {
    if (isDraftKeyIn(draftKey, chatId)) saveComposerState(draftKey, EMPTY_STATE);
  }
}
onDraftCleared(clearComposerStates);
onInboxApplied((_changedIds, removedIds) => removedIds.forEach(clearComposerStates)); // removed from a group

/** Restores the unsent reply, edit and files of a chat or topic in the view. */
export function restoreComposerState(view: ChatView, draftKey: string) {
  moveStatesOfDeletedTopics(view.chatId);
  view.draftKey = draftKey;
  const saved = getComposerState(draftKey);
  if (!isSameComposerState(saved, view.store.getState())) view.store.setState(saved);
}

/** Moves the unsent replies, edits and files of deleted topics to the general thread, like their drafts. */
function moveStatesOfDeletedTopics(chatId: string) {
  const topics =
    useGroupTopicsStore.getState().byChat[chatId] ?? useBotThreadsStore.getState().byChat[chatId];
  if (!topics) return;
  const { byDraftKey, words } = useComposerStateStore.getState();
  for (const draftKey of Object.keys({ ...words, ...byDraftKey })) {
    if (!draftKey.startsWith(`${chatId}/`)) continue;
    const topicExists = topicKeyOf(draftKey.slice(chatId.length + 1), topics) !== null;
    if (topicExists) continue;
    const saved = getComposerState(draftKey);
    const general = getComposerState(chatId);
    saveComposerState(chatId, {
      replyTarget: general.replyTarget ?? saved.replyTarget,
      editTarget: general.editTarget ?? saved.editTarget,
      staged: addStagedFiles(general.staged, saved.staged),
    });
    saveComposerState(draftKey, EMPTY_STATE);
  }
}
