import type { ReactElement } from 'react';
import type { SheetTab } from '@/features/media/gallery/sheet-tabs';
import { encodeLocationMessage } from '@/model/contents/location';
import type { TaggedName } from '@/model/message-content';
import { lazyComponent } from '@/ui/lazy-component';
import type { ChatView, ChatViewState } from '../chat-view';
import { openSheet, type SheetControls } from './open-sheet';
import { sendContent } from './send-content';
import { handleSendContact, handleSendPoll } from './send-media';

const LocationPickerSheet = lazyComponent(
  async () => (await import('@/features/cards/locations/location-picker')).LocationPickerSheet,
);
const PollCreateSheet = lazyComponent(
  async () => (await import('@/features/cards/poll-create-sheet')).PollCreateSheet,
);
const ContactPickerSheet = lazyComponent(
  async () => (await import('@/features/cards/contact-picker-sheet')).ContactPickerSheet,
);

/** A kind of message that is created in its own sheet, behind the paperclip. */
interface Attachable extends Pick<SheetTab, 'icon' | 'label'> {
  renderSheet(controls: SheetControls): ReactElement;
  isOffered?(state: ChatViewState): boolean;
}

/** In the order of the tabs. Null for kinds that are created elsewhere. */
const ATTACHABLES: Record<TaggedName, Attachable | null> = {
  location: {
    icon: 'map-pin',
    label: 'Геопозиция',
    renderSheet: ({ close, closeAnd }) => (
      <LocationPickerSheet
        onSend={closeAnd((view, location) =>
          sendContent(view, 'Не удалось отправить геопозицию', encodeLocationMessage(location)),
        )}
        onClose={close}
      />
    ),
  },
  poll: {
    icon: 'bar-chart-2',
    label: 'Опрос',
    renderSheet: ({ close, closeAnd }) => (
      <PollCreateSheet onCreate={closeAnd(handleSendPoll)} onClose={close} />
    ),
    isOffered: ({ detail }) => !detail?.isSaved,
  },
  contact: {
    icon: 'user',
    label: 'Контакт',
    renderSheet: ({ close, closeAnd }) => (
      <ContactPickerSheet mode="attach" onPick={closeAnd(handleSendContact)} onClose={close} />
    ),
  },
  attachments: null,
  feedQuote: null,
  gifLink: null,
  sticker: null,
  botMarkup: null,
};

export const getAttachableTabs = (view: ChatView): SheetTab[] =>
  Object.values(ATTACHABLES).flatMap((attachable) => {
    if (!attachable || attachable.isOffered?.(view.store.getState()) === false) return [];
    const { icon, label, renderSheet } = attachable;
    return [{ icon, label, onPress: () => openSheet(view, renderSheet) }];
  });

/** Lets the user choose the contact card that a bot has requested. */
export const openContactPicker = (view: ChatView, botName: string) =>
  openSheet(view, ({ close, closeAnd }) => (
    <ContactPickerSheet mode="bot" botName={botName} onPick={closeAnd(handleSendContact)} onClose={close} />
  ));
