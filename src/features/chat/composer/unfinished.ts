import { createAccountStore } from '@/core/account-store';
import { withStaged } from '@/features/media/picking/staged';
import { keepWaitingFiles } from '@/features/media/picking/waiting-files';
import type { ChatView, ChatViewState } from '../contract';

type Unfinished = Pick<ChatViewState, 'replyTarget' | 'editTarget' | 'staged'>;

const NOTHING: Unfinished = { replyTarget: null, editTarget: null, staged: [] };

type ByPlace = Readonly<Record<string, Unfinished>>;

/**
 * What is being answered, changed or sent along, by the place of its draft, for as long as the app runs. A reloaded page goes on with the words alone: the addresses of files end with their page.
 */
const useUnfinishedStore = createAccountStore<{ byPlace: ByPlace; words: ByPlace }>(
  () => ({ byPlace: {}, words: {} }),
  { keep: ['byPlace', 'words'], reload: { name: 'unfinished', fields: ['words'] } },
);

export function unfinishedIn(place: string): Unfinished {
  const { byPlace, words } = useUnfinishedStore.getState();
  return byPlace[place] ?? words[place] ?? NOTHING;
}

export function keepUnfinished(place: string, { replyTarget, editTarget, staged }: Unfinished) {
  const known = unfinishedIn(place);
  if (known.replyTarget === replyTarget && known.editTarget === editTarget && known.staged === staged) return;
  keepWaitingFiles(place, [...staged, ...(editTarget?.staged ?? [])]);
  const { byPlace, words } = useUnfinishedStore.getState();
  const withoutFiles = { replyTarget, editTarget: editTarget && { ...editTarget, staged: [] }, staged: [] };
  useUnfinishedStore.setState({
    byPlace: replaced(byPlace, place, { replyTarget, editTarget, staged }),
    words: replaced(words, place, withoutFiles),
  });
}

function replaced(byPlace: ByPlace, place: string, now: Unfinished): ByPlace {
  const { [place]: _former, ...others } = byPlace;
  const isOver = !now.replyTarget && !now.editTarget && now.staged.length === 0;
  return isOver ? others : { ...others, [place]: now };
}

/** Another topic is on show. What was begun in one that is gone comes along, as its text does. */
export function moveUnfinished(view: ChatView, place: string, isGone: boolean) {
  if (view.place === place) return;
  const { replyTarget, editTarget, staged } = view.store.getState();
  const there = unfinishedIn(place);
  if (isGone) keepUnfinished(view.place, NOTHING);
  view.place = place;
  view.store.setState(
    isGone
      ? {
          replyTarget: there.replyTarget ?? replyTarget,
          editTarget: there.editTarget ?? editTarget,
          staged: withStaged(there.staged, staged),
        }
      : there,
  );
}
