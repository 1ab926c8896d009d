import { fetchedLater } from '@/ui/fetched-later';
import type { ChatView } from '../contract';
import { handleSendContact } from './send-media';

const ContactPickerSheet = fetchedLater(
  async () => (await import('@/features/cards/contact-picker-sheet')).ContactPickerSheet,
);

/** Lets the user choose whose card goes into the chat; a bot that has asked for one is named. */
export function attachContact(view: ChatView, botName?: string) {
  const close = () => view.store.setState({ sheet: null });
  const sheet = (
    <ContactPickerSheet
      mode={botName ? 'bot' : 'attach'}
      botName={botName}
      onPick={(card) => {
        close();
        void handleSendContact(view, card);
      }}
      onClose={close}
    />
  );
  view.store.setState({ sheet });
}
