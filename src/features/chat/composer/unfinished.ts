import { createAccountStore } from '@/core/account-store';
import { keepWaitingFiles } from '@/features/media/picking/waiting-files';
import type { ChatViewState } from '../contract';

type Unfinished = Pick<ChatViewState, 'replyTarget' | 'editTarget' | 'staged'>;

const NOTHING: Unfinished = { replyTarget: null, editTarget: null, staged: [] };

/** What is being answered, changed or sent along in each chat, for as long as the app runs. The text is the draft. */
const useUnfinishedStore = createAccountStore<{ byChat: Readonly<Record<string, Unfinished>> }>(
  () => ({ byChat: {} }),
  { keep: ['byChat'] },
);

export const unfinishedIn = (chatId: string): Unfinished =>
  useUnfinishedStore.getState().byChat[chatId] ?? NOTHING;

export function keepUnfinished(chatId: string, { replyTarget, editTarget, staged }: Unfinished) {
  const known = unfinishedIn(chatId);
  if (known.replyTarget === replyTarget && known.editTarget === editTarget && known.staged === staged) return;
  keepWaitingFiles(chatId, [...staged, ...(editTarget?.staged ?? [])]);
  const { [chatId]: _former, ...others } = useUnfinishedStore.getState().byChat;
  const isOver = !replyTarget && !editTarget && staged.length === 0;
  useUnfinishedStore.setState({
    byChat: isOver ? others : { ...others, [chatId]: { replyTarget, editTarget, staged } },
  });
}
