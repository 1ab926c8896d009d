import { ownUserId } from '@/core/current-account';
import {
  computePollResults,
  POLL_CLOSED_EMOJI,
  POLL_CLOSED_KEY,
  POLL_VOTE_EMOJI,
  pollVoteKey,
} from '@/model/poll-results';
import type { MessageRow } from '@/model/types/timeline';
import { onBackOnline } from '@/session/server-events';
import { confirmAction } from '@/store/alert-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { closeMessageMenu } from './open-menu';

/** Message ids. A second tap before the first vote is displayed would vote twice. */
const pendingVotes = new Set<string>();

/** Votes for the chosen options, after removing the user's votes for all others. */
export async function handlePollVote(view: ChatView, row: MessageRow, chosen: number[]): Promise<void> {
  const { messageId, poll } = row;
  const userId = ownUserId();
  if (!messageId || !poll || !userId || pendingVotes.has(messageId)) return;
  const { mine } = computePollResults(poll, row.reactions, userId);
  const { setReaction, clearReaction } = useMessageStore.getState();
  pendingVotes.add(messageId);
  view.store.setState({ errorLine: null });
  try {
    const removedOptions = mine.filter((option) => !chosen.includes(option));
    const addedOptions = chosen.filter((option) => !mine.includes(option));
    // All changes are stored and displayed immediately, and sent one after another. If the new votes waited for
    // the response to the removal, an app that closed meanwhile would lose them.
    await Promise.all([
      ...removedOptions.map((option) => clearReaction(view.chatId, messageId, pollVoteKey(option))),
      ...addedOptions.map((option) =>
        setReaction(view.chatId, messageId, POLL_VOTE_EMOJI, pollVoteKey(option)),
      ),
    ]);
  } catch {
    showErrorUntilOnline(view, 'Не удалось проголосовать');
  } finally {
    pendingVotes.delete(messageId);
  }
}

/** Shows an error until the connection is back. */
function showErrorUntilOnline({ store }: ChatView, errorLine: string) {
  store.setState({ errorLine });
  const stop = onBackOnline(() => {
    stop();
    store.setState((state) => (state.errorLine === errorLine ? { errorLine: null } : state));
  });
}

/** Ends the poll permanently for everyone. */
export function handleStopPoll(view: ChatView, { messageId }: MessageRow) {
  closeMessageMenu(view);
  if (!messageId) return;
  confirmAction('Остановить опрос?', 'Голосовать больше никто не сможет.', 'Остановить', () =>
    useMessageStore
      .getState()
      .setReaction(view.chatId, messageId, POLL_CLOSED_EMOJI, POLL_CLOSED_KEY)
      .catch(() => showErrorUntilOnline(view, 'Не удалось остановить опрос')),
  );
}
