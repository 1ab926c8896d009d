import { fetchedLater } from '@/ui/fetched-later';
import type { ChatView } from '../contract';
import { handleSendPoll } from './send-media';

const PollCreateSheet = fetchedLater(
  async () => (await import('@/features/cards/poll-create-sheet')).PollCreateSheet,
);

/** Lets the user write a poll for the chat. */
export function attachPoll(view: ChatView) {
  const close = () => view.store.setState({ sheet: null });
  const sheet = (
    <PollCreateSheet
      onCreate={(poll, pictures) => {
        close();
        void handleSendPoll(view, poll, pictures);
      }}
      onClose={close}
    />
  );
  view.store.setState({ sheet });
}
