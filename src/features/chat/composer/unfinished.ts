import { createAccountStore } from '@/core/account-store';
import type { ChatViewState } from '../contract';

type Unfinished = Pick<ChatViewState, 'replyTarget' | 'editTarget'>;

const NOTHING: Unfinished = { replyTarget: null, editTarget: null };

/** What is being answered or changed in each chat, for as long as the app runs. The text of an answer is its draft. */
const useUnfinishedStore = createAccountStore<{ byChat: Readonly<Record<string, Unfinished>> }>(
  () => ({ byChat: {} }),
  { keep: ['byChat'] },
);

export const unfinishedIn = (chatId: string): Unfinished =>
  useUnfinishedStore.getState().byChat[chatId] ?? NOTHING;

export function keepUnfinished(chatId: string, { replyTarget, editTarget }: Unfinished) {
  const known = unfinishedIn(chatId);
  if (known.replyTarget === replyTarget && known.editTarget === editTarget) return;
  const { [chatId]: _former, ...others } = useUnfinishedStore.getState().byChat;
  const isOver = !replyTarget && !editTarget;
  useUnfinishedStore.setState({
    byChat: isOver ? others : { ...others, [chatId]: { replyTarget, editTarget } },
  });
}
